/*
 * Races the chat client's own codec against one that the protobuf library builds at run time from
 * the sandbox's schema. Each comparison first encodes a sample with the client's codec, and has
 * the library read those bytes, so both sides work on the same message. Then writing, reading or
 * both are timed in turns and reported side by side. The samples are a message sent, a message
 * arriving and a page of 50 from the history.
 */
import { create, createFileRegistry, fromBinary, toBinary } from '@bufbuild/protobuf'
import {
  FieldDescriptorProto_Type,
  FieldOptions_JSType,
  FieldOptionsSchema,
  FileDescriptorSetSchema,
} from '@bufbuild/protobuf/wkt'
import 'protobufjs/ext/descriptor'
import { PelkoNotification, PelkoRequest } from '@/hybrid/html/chat/pelko-client/codec/envelopes'
import type { MessageType } from '@/hybrid/html/chat/pelko-client/codec/wire'
import { schema } from '../sandbox/gateway/schema'

/** The codec that the library generates from the schema file, with 64-bit integers as texts like ours. */
function generatedCodec(typeName: string) {
  const described = schema.toDescriptor('proto3')
  // One library parses the schema and another runs it. Their descriptors differ in memory, so they
  // meet in the standard binary form: encoded by the first, decoded by the second.
  const set = fromBinary(FileDescriptorSetSchema, described.$type.encode(described).finish())
  for (const message of set.file.flatMap((file) => file.messageType)) {
    for (const field of message.field) {
      if (field.type === FieldDescriptorProto_Type.INT64) {
        // Without this option the library would give these fields as bigint, and the race would
        // compare different work.
        field.options = create(FieldOptionsSchema, { jstype: FieldOptions_JSType.JS_STRING })
      }
      // the schema's reader leaves out where the entries of a map belong
      if (message.nestedType.some(({ name }) => name === field.typeName)) {
        // In a message M, a field of type LabelsEntry becomes M.LabelsEntry, under which the
        // registry can find it.
        field.typeName = `${message.name}.${field.typeName}`
      }
    }
  }
  const type = createFileRegistry(set).getMessage(typeName)
  if (!type) throw new Error(`The schema has no ${typeName}`)
  return type
}

const text = '您好，高筋面粉还有现货吗？'
const records = [new TextEncoder().encode(JSON.stringify({ messageType: 4, version: 1, spuName: text, minPrice: 68 }))]

/**
 * Ids of this size exceed what a JavaScript number holds exactly, so they stay texts throughout.
 */
const recipientId = '1900000000000007307'
const sent = { requestId: '5123456789012345', createMessageRequest: { recipientId, text, records } }
const arriving = {
  timestamp: '1760000000000',
  requesterId: '1900000000000014613',
  relayedRequest: {
    createMessageRequest: {
      messageId: '1900000000000021919',
      deliveryDate: '1760000000000',
      recipientId,
      text,
      records,
    },
  },
}
/**
 * The ids end in 10 to 59, so all 50 differ while having the same length.
 */
const historyPage = {
  timestamp: '1760000000000',
  requestId: '5123456789012345',
  code: 1000,
  data: {
    messages: {
      messages: Array.from({ length: 50 }, (_, i) => ({
        id: `19000000000000146${10 + i}`,
        deliveryDate: String(1760000000000 + i),
        text,
        senderId: '1900000000000014613',
        isSystemMessage: false,
        recipientId,
        records,
        sequenceId: i,
      })),
    },
  },
}

/** Microseconds of one run of each, the best of many turns that they take one after the other. */
function race(runners: (() => unknown)[]): string[] {
  const best = runners.map(() => Infinity)
  for (let turn = 0; turn < 15; turn++) {
    // The runners alternate within each turn, so a slow moment of the machine does not burden only
    // one of them.
    runners.forEach((run, i) => {
      const start = performance.now()
      let runs = 0
      do {
        // Twenty runs between two looks at the clock keep the cost of the clock itself out of the
        // result.
        for (let n = 0; n < 20; n++) run()
        runs += 20
      } while (performance.now() - start < 30)
      // Milliseconds become microseconds for one run: 30 ms for 600 runs are 50 µs. The smallest
      // value is kept, because disturbances can only add time.
      best[i] = Math.min(best[i] ?? Infinity, ((performance.now() - start) * 1000) / runs)
    })
  }
  return best.map((time) => `${time.toFixed(1)} µs`)
}

/**
 * Yields a row for each label given, so a sample can be timed for writing, reading or both. The
 * record's type follows from the codec, not the other way round.
 */
function compare<Value, Input>(
  typeName: string,
  ours: MessageType<Value, Input>,
  record: NoInfer<Input>,
  { write, read }: { write?: string; read?: string },
) {
  const generated = generatedCodec(typeName)
  const bytes = ours.toBytes(record)
  // Gives the library its own form of the same message, needed for its writing; it also fails
  // here, before any timing, if it cannot parse the client's bytes.
  const message = fromBinary(generated, bytes)
  const row = (name: string, [own, other]: string[]) => ({ name, value: `${own} (generated codec ${other})` })
  return [
    ...(write ? [row(write, race([() => ours.toBytes(record), () => toBinary(generated, message)]))] : []),
    ...(read ? [row(read, race([() => ours.decode(bytes), () => fromBinary(generated, bytes)]))] : []),
  ]
}

export async function run(): Promise<{ name: string; value: string }[]> {
  return [
    ...compare('PelkoRequest', PelkoRequest, sent, { write: 'write a chat message' }),
    ...compare('PelkoNotification', PelkoNotification, arriving, { read: 'read an arriving chat message' }),
    ...compare('PelkoNotification', PelkoNotification, historyPage, {
      write: 'write 50 chat messages',
      read: 'read 50 chat messages',
    }),
  ]
}

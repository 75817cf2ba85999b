/*
 * Compares two implementations of the same wire format: the client's own codec tables and a
 * standard protobuf library that reads the schema file. For each table a record is filled from the
 * schema's field list, encoded by both sides and compared as hex, then the library's bytes are
 * decoded by the client. A second test makes sure that neither side knows a message the other
 * lacks.
 */
import protobuf from 'protobufjs'
import { expect, it } from 'vitest'
import { toHex } from '@/host/codec'
import * as chat from '@/hybrid/html/chat/pelko-client/codec/chat'
import * as envelopes from '@/hybrid/html/chat/pelko-client/codec/envelopes'
import * as group from '@/hybrid/html/chat/pelko-client/codec/group'
import * as storage from '@/hybrid/html/chat/pelko-client/codec/storage'
import * as user from '@/hybrid/html/chat/pelko-client/codec/user'
import * as versions from '@/hybrid/html/chat/pelko-client/codec/versions'
import { mapFields } from '@/hybrid/html/chat/pelko-client/util/NotificationUtil'
import { schema } from './schema'

const tables = { ...versions, ...user, ...chat, ...storage, ...group, ...envelopes }
const types = schema.nestedArray.filter((type) => type instanceof protobuf.Type)

/**
 * Values depend on the field's id or name, so two swapped fields of one type show up. For id 1,
 * int64 gives "-1234567890123456001", which a JavaScript number can't hold exactly. Eighths
 * survive the 32 bits of a float unchanged, so the decoded value can be compared for equality.
 */
const values: Record<string, (field: protobuf.Field) => unknown> = {
  int64: ({ id }) => String(-1234567890123456000n - BigInt(id)),
  int32: ({ id }) => 1000 - 7 * id,
  float: ({ id }) => id / 8,
  bool: () => true,
  string: ({ name }) => `${name}，面粉 🍞`,
  bytes: ({ id }) => Uint8Array.of(0, id % 256, 255),
}

/** A record with a value of its own in every field. */
function fill(type: protobuf.Type): Record<string, unknown> {
  return Object.fromEntries(
    type.fieldsArray.map((field) => {
      // Nested messages are filled recursively, which ends only as long as no message contains
      // itself.
      const value = field.resolvedType instanceof protobuf.Type ? fill(field.resolvedType) : values[field.type]?.(field)
      if (field instanceof protobuf.MapField) return [field.name, { [String(values[field.keyType]?.(field))]: value }]
      // Two equal elements, so that a repeated field is seen to keep more than one.
      return [field.name, field.repeated ? [value, value] : value]
    }),
  )
}

it('client and gateway write and read every message alike', () => {
  for (const [name, table] of Object.entries(tables)) {
    const type = schema.lookupType(name)
    const record = fill(type)
    const bytes = Uint8Array.from(type.encode(type.fromObject(record)).finish())
    // Soft expectations let the loop go on, so one run names each message that differs.
    expect.soft(toHex(table.toBytes(record as never)), name).toBe(toHex(bytes))
    expect.soft(table.decode(bytes), name).toEqual(record)
    // which fields are zero when they don't arrive, and which have no value
    expect.soft(table.create(), name).toEqual(type.toObject(type.create(), { defaults: true, longs: String }))
  }
})

it('both know the same messages, and which of their fields are maps', () => {
  expect(types.map(({ name }) => name).sort()).toEqual(Object.keys(tables).sort())
  const fields = types.flatMap((type) => type.fieldsArray).filter(({ name }) => mapFields.has(name))
  expect(new Set(fields.map(({ name }) => name))).toEqual(mapFields)
  expect(fields.every((field) => field instanceof protobuf.MapField)).toBe(true)
})

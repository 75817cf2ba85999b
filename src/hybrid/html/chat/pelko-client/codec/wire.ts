import { BinaryReader, BinaryWriter, WireType } from '@bufbuild/protobuf/wire'

/**
 * Every message of the protocol is a table of fields, and this module reads and writes plain records by it.
 * The types of the records follow from the tables, so each message is described once.
 */

/** What a field holds: a number, a text, bytes, or the record of a nested message. */
interface ValueType<Value, Input = Value> {
  wireType: WireType
  read(reader: BinaryReader): Value
  write(writer: BinaryWriter, value: Input): void
}

interface Scalar<Value, Input = Value> extends ValueType<Value, Input> {
  zero: Value
}

interface Field<Value, Input> {
  no: number
  /** What a decoded record holds until the field arrives. Without this it doesn't hold the field at all. */
  empty?(): Value
  /** Writes the tag and the value, where the value has to travel. */
  write(writer: BinaryWriter, value: NonNullable<Input>): void
  /** Stands in for `write` when the record has no value. */
  writeNothing?(writer: BinaryWriter, name: string): void
  /** The wire types in which the field may arrive. What `read` returns takes the place of the value so far. */
  wireTypes: WireType[]
  read(reader: BinaryReader, sofar: Value, wireType: WireType): Value
}

type Fields = Record<string, Field<unknown, unknown>>
type ValueOf<F> = F extends Field<infer Value, infer _Input> ? Value : never
type InputOf<F> = F extends Field<infer _Value, infer Input> ? Input : never
type Omissible<F extends Fields> = { [K in keyof F]: undefined extends InputOf<F[K]> ? K : never }[keyof F]

type Decoded<F extends Fields> = { [K in keyof F]: ValueOf<F[K]> }
type Encodable<F extends Fields> = { [K in Exclude<keyof F, Omissible<F>>]: InputOf<F[K]> } & {
  [K in Omissible<F>]?: InputOf<F[K]>
}

export interface MessageType<Value, Input> extends ValueType<Value, Input> {
  /** Plain fields at their zero, optional ones without value, lists and maps empty. */
  create(): Value
  /** Appends to `writer` when there is one; its `finish()` gives the bytes. */
  encode(record: Input, writer?: BinaryWriter): BinaryWriter
  toBytes(record: Input): Uint8Array
  /** Reads `length` bytes, or to the end. */
  decode(source: Uint8Array | BinaryReader, length?: number): Value
}

export type RecordOf<M> = M extends MessageType<infer Value, infer _Input> ? Value : never
export type RecordInput<M> = M extends MessageType<infer _Value, infer Input> ? Input : never

/** Writes all whole messages: to give each a buffer of its own takes longer than to write it. */
let sharedWriter = new BinaryWriter()

const tagOf = (no: number, wireType: WireType) => ((no << 3) | wireType) >>> 0

/** A 64-bit zero may be given as a number. */
const isZero = (value: unknown, zero: unknown) => value === zero || (value === 0 && zero === '0')

/** Whatever has a length in front ends exactly there. */
function assertEnd(reader: BinaryReader, end: number): void {
  if (reader.pos !== end) throw new RangeError('A field reaches beyond the end of its message')
}

/** 64-bit integers are decimal texts, so that ids beyond 2^53 keep every digit. */
export const int64: Scalar<string, string | number> = {
  wireType: WireType.Varint,
  zero: '0',
  read: (reader) => String(reader.int64()),
  write: (writer, value) => writer.int64(value),
}

export const int32: Scalar<number> = {
  wireType: WireType.Varint,
  zero: 0,
  read: (reader) => reader.int32(),
  write: (writer, value) => writer.int32(value),
}

export const bool: Scalar<boolean> = {
  wireType: WireType.Varint,
  zero: false,
  read: (reader) => reader.bool(),
  write: (writer, value) => writer.bool(value),
}

export const float: Scalar<number> = {
  wireType: WireType.Bit32,
  zero: 0,
  read: (reader) => reader.float(),
  write: (writer, value) => writer.float(value),
}

export const string: Scalar<string> = {
  wireType: WireType.LengthDelimited,
  zero: '',
  read: (reader) => reader.string(),
  write: (writer, value) => writer.string(value),
}

export const bytes: ValueType<Uint8Array> = {
  wireType: WireType.LengthDelimited,
  read: (reader) => reader.bytes(),
  write: (writer, value) => writer.bytes(value),
}

/** Always holds a value, which travels only when it isn't zero. */
export function plain<Value, Input>(no: number, type: Scalar<Value, Input>): Field<Value, Input> {
  const tag = tagOf(no, type.wireType)
  return {
    no,
    empty: () => type.zero,
    write(writer, value) {
      if (!isZero(value, type.zero)) type.write(writer.uint32(tag), value)
    },
    writeNothing(_writer, name) {
      throw new Error(`The field ${name} has no value`)
    },
    wireTypes: [type.wireType],
    read: type.read,
  }
}

/** Holds a value or nothing, and travels whenever it holds one, zero included. */
export function optional<Value, Input>(
  no: number,
  type: ValueType<Value, Input>,
): Field<Value | undefined, Input | undefined> {
  return { ...kind(no, type), empty: () => undefined }
}

/**
 * An optional field of an envelope, of which a record holds one among dozens: the others take no room in it,
 * which makes reading a message three times as fast.
 */
export function kind<Value, Input>(
  no: number,
  type: ValueType<Value, Input>,
): Field<Value | undefined, Input | undefined> {
  const tag = tagOf(no, type.wireType)
  return {
    no,
    write: (writer, value) => type.write(writer.uint32(tag), value),
    wireTypes: [type.wireType],
    read: type.read,
  }
}

/** Texts, bytes or messages, one after the other. */
export function list<Value, Input>(no: number, type: ValueType<Value, Input>): Field<Value[], Input[] | undefined> {
  const tag = tagOf(no, type.wireType)
  return {
    no,
    empty: () => [],
    write(writer, values) {
      for (const value of values) type.write(writer.uint32(tag), value)
    },
    wireTypes: [type.wireType],
    read(reader, sofar) {
      sofar.push(type.read(reader))
      return sofar
    },
  }
}

/** Numbers in one run, which is written even when it is empty. Single ones are read as well. */
export function packed<Value, Input>(no: number, type: Scalar<Value, Input>): Field<Value[], Input[] | undefined> {
  const tag = tagOf(no, WireType.LengthDelimited)
  return {
    no,
    empty: () => [],
    write(writer, values) {
      writer.uint32(tag).fork()
      for (const value of values) type.write(writer, value)
      writer.join()
    },
    writeNothing(writer) {
      writer.uint32(tag).uint32(0)
    },
    wireTypes: [WireType.LengthDelimited, type.wireType],
    read(reader, sofar, wireType) {
      if (wireType === type.wireType) {
        sofar.push(type.read(reader))
        return sofar
      }
      const end = reader.uint32() + reader.pos
      while (reader.pos < end) sofar.push(type.read(reader))
      assertEnd(reader, end)
      return sofar
    },
  }
}

/** Texts or 64-bit integers by text or 64-bit integer. */
export function map(
  no: number,
  keyType: Scalar<string>,
  valueType: Scalar<string>,
): Field<Record<string, string>, Record<string, string> | undefined> {
  const entry = message({ key: plain(1, keyType), value: plain(2, valueType) })
  const tag = tagOf(no, entry.wireType)
  return {
    no,
    empty: () => Object.create(null), // the sender chooses the keys, "__proto__" too
    write(writer, values) {
      for (const [key, value] of Object.entries(values)) entry.write(writer.uint32(tag), { key, value })
    },
    wireTypes: [entry.wireType],
    read(reader, sofar) {
      const { key, value } = entry.read(reader)
      sofar[key] = value
      return sofar
    },
  }
}

export function message<F extends Fields>(fields: F): MessageType<Decoded<F>, Encodable<F>> {
  // Columns have one shape, which the engine reads much faster than the several shapes of fields.
  const columns = Object.entries(fields)
    .map(([name, { no, empty, write, writeNothing, wireTypes, read }]) => {
      return { name, no, empty, write, writeNothing, wireTypes, read }
    })
    .sort((a, b) => a.no - b.no)
  const byTag = new Map(
    columns.flatMap((column) => column.wireTypes.map((wireType) => [tagOf(column.no, wireType), column] as const)),
  )
  const blank: Record<string, unknown> = {}
  for (const { name, empty } of columns) if (empty) blank[name] = empty()
  const containers = columns.filter(({ name }) => typeof blank[name] === 'object')

  /** Copies the blank record, since adding one name after the other is many times slower. */
  function create() {
    const record = { ...blank }
    for (const { name, empty } of containers) record[name] = empty?.()
    return record
  }

  function encode(record: Encodable<F>, writer = new BinaryWriter()) {
    const values: Record<string, unknown> = record
    for (const { name, write, writeNothing } of columns) {
      const value = values[name]
      if (value != null) write(writer, value)
      else writeNothing?.(writer, name)
    }
    return writer
  }

  function toBytes(record: Encodable<F>) {
    try {
      return encode(record, sharedWriter).finish()
    } catch (failure) {
      sharedWriter = new BinaryWriter() // without the half message
      throw failure
    }
  }

  function decode(source: Uint8Array | BinaryReader, length?: number) {
    const reader = source instanceof BinaryReader ? source : new BinaryReader(source)
    const end = length === undefined ? reader.len : reader.pos + length
    const record = create()
    while (reader.pos < end) {
      const tag = reader.uint32()
      const column = byTag.get(tag)
      if (column) record[column.name] = column.read(reader, record[column.name], tag & 7)
      else reader.skip(tag & 7, tag >>> 3)
    }
    assertEnd(reader, end)
    return record as Decoded<F>
  }

  return {
    wireType: WireType.LengthDelimited,
    read: (reader) => decode(reader, reader.uint32()),
    write: (writer, record) => encode(record, writer.fork()).join(),
    create: () => create() as Decoded<F>,
    encode,
    toBytes,
    decode,
  }
}

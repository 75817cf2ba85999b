import protobuf from 'protobufjs'
import text from './pelko.proto?raw'

/** The messages by their schema file, read and written by a standard library: the client has its own tables. */
export const schema = protobuf.parse(text, { keepCase: true }).root
schema.resolveAll()

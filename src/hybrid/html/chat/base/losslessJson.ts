import { parse, stringify } from 'lossless-json'

/** Integers that a number would round stay texts, as ids are everywhere here. */
const readNumber = (text: string) => (Number.isSafeInteger(Number(text)) || /[.e]/i.test(text) ? Number(text) : text)

export const parseLosslessJson = (text: string): unknown => parse(text, undefined, readNumber)

/** A bigint becomes a bare number. */
export const stringifyLosslessJson = (value: unknown): string => stringify(value) ?? ''

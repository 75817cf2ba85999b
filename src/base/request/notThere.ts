import { MissingRecordError } from '@/base/records'
import { UnansweredError } from './request'

/** The server has no code for it: its own words tell, or an answer without the record. */
const NOT_THERE = /不存在|已删除|已下架/

/** Only the server's word that a record isn't there is that. Any other refusal has a reason of its own, and may pass. */
export const saysNotThere = (failure: unknown): boolean =>
  failure instanceof MissingRecordError ||
  (failure instanceof Error && !(failure instanceof UnansweredError) && NOT_THERE.test(failure.message))

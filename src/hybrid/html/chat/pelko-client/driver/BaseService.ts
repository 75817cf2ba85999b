/*
 * Keeps the given state store for its subclasses to share.
 */
import type { StateStore } from './StateStore'

export class BaseService {
  constructor(protected readonly stateStore: StateStore) {}
}

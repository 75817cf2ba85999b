/*
 * Runs the shared context's program in the worker's global scope.
 */
import { runSharedContext, type SharedWorkerScope } from './runSharedContext'

runSharedContext(self as unknown as SharedWorkerScope)

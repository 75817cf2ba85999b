/*
 * Runs the login stories through the chaos runner and expects an empty list of findings.
 */
import { expect, test } from 'vitest'
import { runChaos } from './chaos/runChaos'
import { LOGINS } from './chaos/stories/logins'

test(
  'wherever a login ends, its buyer goes on as he was, and nobody else finds a trace',
  { timeout: 600_000 },
  async () => {
    expect(await runChaos('logins', LOGINS)).toEqual([])
  },
)

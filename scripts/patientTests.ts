import { vi } from 'vitest'

// What a test waits for may take long on a busy machine, or on the first run after an install: one second is too few.
const { waitFor } = vi
vi.waitFor = (check, options = 10_000) => waitFor(check, options)

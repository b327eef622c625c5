import { vi } from 'vitest'

/** As long as `expect.poll` does in these tests: a machine that is busy with others may need it. */
const MILLISECONDS = 10_000

const { waitFor } = vi
vi.waitFor = (check, options = MILLISECONDS) => waitFor(check, options)

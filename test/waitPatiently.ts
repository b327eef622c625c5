/*
 * Gives `vi.waitFor` the limit `PATIENCE` where callers pass no options.
 */
import { vi } from 'vitest'
import { PATIENCE } from './patience'

const { waitFor } = vi
vi.waitFor = (check, options) => waitFor(check, options ?? PATIENCE)

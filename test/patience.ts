/**
 * Milliseconds that a test waits for one thing. This ends only what would never end, and so costs time only when
 * something is broken: a machine that is busy with other work may need a good part of it.
 */
export const PATIENCE = 1000 * Number(process.env.PATIENCE || 120)

/** A whole test, or what prepares it: longer, so that a failure names what was waited for. */
export const TEST_PATIENCE = 5 * PATIENCE

import { isMobileDevice } from './device'

/** Workers that read geometry at the same time, and packs that they download meanwhile. */
export const NUM_WORKER_THREADS = isMobileDevice() ? 2 : 6

/** Geometry packs that the reader of a package goes on with: all of a house, and the beginning of a tower. */
export const FIRST_PACKS = 6

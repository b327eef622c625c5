/**
 * File name of the built library, without its ending. The build writes it, and at run time the script
 * element with this name tells where the worker and the resources lie.
 */
export const LIBRARY_NAME = 'kelvoran-viewer'

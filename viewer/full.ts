/** The whole viewer: the plain one of `index.ts`, and everything above the core. */

export * from './index'

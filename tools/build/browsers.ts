/**
 * What scripts and styles are written for. Functions that these browsers lack come with
 * `viewer/shared/olderBrowsers.ts`.
 */
export const BROWSERS = ['chrome85', 'safari15']

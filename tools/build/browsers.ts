/**
 * What scripts are built for: browsers of 2021 and later. They know all of ES2022, but for iPhones, where classes with
 * static blocks came in 2023, and many never got them.
 */
export const BROWSERS = ['es2022', 'safari16']

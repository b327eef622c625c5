/**
 * Chrome 85 and Safari 15, as part of a build's settings. What scripts say in the words of Chrome 91 the older one can
 * read, too; it only has no `await` at the top, and fails at `run?.(...some, another)` without a function. Taking all
 * `?.` apart for that would make each page larger. Functions that are missing come with
 * `viewer/shared/olderBrowsers.ts`.
 */
export const BROWSERS = { target: ['chrome91', 'safari15'], cssTarget: ['chrome85', 'safari15'] }

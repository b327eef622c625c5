/** Makes the sample buildings that are not there yet. */
export async function makeMissingSamples(): Promise<void> {}

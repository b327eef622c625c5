/** Tests open the sample models, also where nothing has made them yet. */
export { makeMissingSamples as default } from '../tools/samples'

export { LIBRARY_NAME } from './foundation/libraryName'

/**
 * Types the module whose text the `workerScript` plugin makes on load.
 */
declare module 'virtual:worker-script' {
  const script: string
  export default script
}

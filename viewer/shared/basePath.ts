/** The folder of an address, with its last "/". Files beside a model are found from here. */
export function basePath(url: string): string {
  const [path] = url.split(/[?#]/, 1)
  return path.slice(0, path.lastIndexOf('/') + 1)
}

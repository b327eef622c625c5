/**
 * The address of a file by the names that people have given to it and its folders. An address means something else by
 * "#" and "%", and here most buildings are called as in "1#楼".
 */
export function fileAddress(named: string): string {
  return named.replaceAll('#', '%23').replace(/%(?![\da-f]{2})/gi, '%25')
}

/** An address with one more argument, or with another value for one that it has. */
export function setUrlArgs(url: string, arg: string, val: string): string {
  const name = encodeURIComponent(arg)
  const pair = `${name}=${encodeURIComponent(val)}`
  const pattern = name.replace(/[.*()]/g, '\\$&')
  if (!new RegExp(`[?&]${pattern}=`).test(url)) return `${url}${url.includes('?') ? '&' : '?'}${pair}`
  // Servers that tell no capital letters from small ones must not find an old value beside the new one.
  return url.replace(new RegExp(`([?&])${pattern}=[^&]*`, 'gi'), (_, before: string) => before + pair)
}

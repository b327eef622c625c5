import type { ServerResponse } from 'node:http'
import { PassThrough, type Transform } from 'node:stream'
import { constants, createBrotliCompress, createGzip } from 'node:zlib'

/** Packs a body on its way, in a form that the asking browser can unpack. */
export function packer(response: ServerResponse): Transform {
  const forms = `${response.req.headers['accept-encoding']}`
  response.setHeader('vary', 'accept-encoding')
  if (/\bbr\b/.test(forms)) {
    response.setHeader('content-encoding', 'br')
    // As fast as gzip, and a quarter smaller.
    return createBrotliCompress({ params: { [constants.BROTLI_PARAM_QUALITY]: 5 } })
  }
  if (!/\bgzip\b/.test(forms)) return new PassThrough()
  response.setHeader('content-encoding', 'gzip')
  return createGzip()
}

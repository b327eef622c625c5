/*
 * Posts a form and tells how much has left. Each progress event starts the timer anew, so
 * `patience` limits a silence, not the whole upload.
 */
import type { HttpReply } from './phone'

/** `fetch` doesn't tell how much of a body has left the phone. */
export function upload(
  url: string,
  form: FormData,
  patience: number,
  tell: (part: number) => void,
): Promise<HttpReply> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest()
    let timer = 0
    const wait = () => {
      clearTimeout(timer)
      timer = window.setTimeout(() => request.abort(), patience)
    }
    request.upload.addEventListener('progress', ({ loaded, total }) => {
      wait()
      tell(loaded / total)
    })
    request.addEventListener('loadend', () => {
      clearTimeout(timer)
      // An abort and a broken connection both end with status 0; an HTTP error such as 500 still
      // resolves.
      if (request.status === 0) reject(new Error('No reply came.'))
      else resolve({ status: request.status, text: request.responseText })
    })
    request.open('POST', url)
    request.send(form)
    wait()
  })
}

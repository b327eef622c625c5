import { randomInt } from 'node:crypto'

/** Milliseconds that a code can be used, and how often it may be guessed. */
const LIFETIME = 10 * 60_000
const TRIES = 5

interface Sent {
  code: string
  at: number
  tries: number
}

/**
 * Stands in for the service that texts codes to phones: it shows them in the terminal instead.
 *
 * GET /sms/requestSmsCode?mobilePhoneNumber=...&template=... answers `{}`,
 * GET /sms/verifySmsCode?mobilePhoneNumber=...&smsCode=... answers `{ msg }`, which is "ok" for the right code.
 * What can't be done is answered with status 400 and `{ error }`. The application id and the key that the real
 * service wants may be sent along.
 */
export class SmsService {
  private readonly sent = new Map<string, Sent>()

  answer(operation: string, fields: ReadonlyMap<string, string>): { status: number; body: object } {
    const mobile = fields.get('mobilePhoneNumber') ?? ''
    if (!/^1\d{10}$/.test(mobile)) return { status: 400, body: { error: '手机号码格式有误' } }
    if (operation === 'requestSmsCode') {
      this.send(mobile, fields.get('template') ?? '')
      return { status: 200, body: {} }
    }
    if (operation === 'verifySmsCode') {
      return {
        status: 200,
        body: { msg: this.verify(mobile, fields.get('smsCode') ?? '') ? 'ok' : 'wrong code' },
      }
    }
    return { status: 400, body: { error: `未知的操作：${operation}` } }
  }

  /** The code that was last sent to a number, until it is used. */
  codeFor(mobile: string): string | undefined {
    return this.sent.get(mobile)?.code
  }

  private send(mobile: string, template: string): void {
    const code = String(randomInt(1_000_000)).padStart(6, '0')
    this.sent.set(mobile, { code, at: Date.now(), tries: 0 })
    console.log(`SMS to ${mobile}: 【${template}】您的验证码是 ${code}`)
  }

  /** A right code is used up. */
  private verify(mobile: string, code: string): boolean {
    const sent = this.sent.get(mobile)
    if (!sent || Date.now() - sent.at > LIFETIME || ++sent.tries > TRIES || sent.code !== code) return false
    return this.sent.delete(mobile)
  }
}

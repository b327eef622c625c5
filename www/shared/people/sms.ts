import { runtime } from '../runtime/runtime'
import { sms } from '../settings'

/**
 * Client of the service that texts codes to phones, in the form that the stand-in server understands. Another
 * service's client takes this file's place with the same three operations.
 */
let credentials = { applicationId: '', restApiKey: '' }

/** Milliseconds that the service may take: it hears from the phone network first. */
const TIME_OUT = 10_000

/** Why the service did not do what it was asked for. */
export class SmsFailure extends Error {
  toJSON(): object {
    return { error: this.message }
  }
}

/** Nobody knows whether it did. */
export class NoReply extends SmsFailure {}

/** Comes before all other calls. */
export function initialize(applicationId: string, restApiKey: string): void {
  credentials = { applicationId, restApiKey }
}

/** Resolves when a code is on its way. */
export async function requestSmsCode(order: { mobilePhoneNumber: string; template: string }): Promise<void> {
  await ask('requestSmsCode', order)
}

/** `msg` is "ok" when the code is right. */
export function verifySmsCode(mobilePhoneNumber: string, smsCode: string): Promise<{ msg?: string }> {
  return ask('verifySmsCode', { mobilePhoneNumber, smsCode })
}

async function ask(operation: string, fields: Record<string, string>): Promise<{ msg?: string }> {
  const query = new URLSearchParams({ ...fields, ...credentials })
  let answer: { msg?: string; error?: string }
  try {
    answer = JSON.parse((await runtime.get(`${sms.server}/sms/${operation}?${query}`, TIME_OUT)).text)
  } catch {
    throw new NoReply('网络连接失败')
  }
  if (answer.error) throw new SmsFailure(answer.error)
  return answer
}

import { showAlert } from '../dialogs/dialogs'
import { NoReply, type SmsFailure, verifySmsCode } from './sms'

/** The last number with its right code. The service takes a code once, but what it was for can fail and be repeated. */
let proven = ''
/** The last one that got no reply: the service may have taken the code. */
let unanswered = ''

/**
 * Whether an SMS code proves that the user owns a number. A wrong code is told here; a service that can't answer is
 * left to `failed`.
 */
export async function provesNumber(
  mobile: string,
  code: string,
  failed?: (failure: SmsFailure) => Promise<void>,
): Promise<boolean> {
  const proof = `${mobile} ${code}`
  if (proof === proven) return true
  try {
    const { msg } = await verifySmsCode(mobile, code)
    if (msg === 'ok') proven = proof
    else if (proof === unanswered) await showAlert('验证码有误，或在上次验证时已失效，请重新获取')
    else await showAlert('验证码有误')
    return msg === 'ok'
  } catch (failure) {
    if (failure instanceof NoReply) unanswered = proof
    await failed?.(failure as SmsFailure)
    return false
  }
}

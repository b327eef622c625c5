import type { Store } from '../store'
import * as accounts from './accounts'
import * as documents from './documents'
import * as money from './money'
import * as notices from './notices'
import * as projects from './projects'
import { type Handler, type Payload, type Question, Refusal } from './question'
import * as suppliers from './suppliers'
import * as tasks from './tasks'

/** The actions of each path, by the name that a request gives in its field `action`. */
const PATHS = new Map<string, Map<string, Handler>>()

const { replaceEquipment, ...userActions } = accounts
const { getBanner, addFeedBack, ...notes } = notices
const { getModelList, ...documentLists } = documents
PATHS.set('/user', new Map(Object.entries({ ...userActions, ...notes })))
PATHS.set(
  '/functions',
  new Map(
    Object.entries({
      replaceEquipment,
      getBanner,
      addFeedBack,
      ...projects,
      ...tasks,
      ...money,
      ...documentLists,
      ...suppliers,
    }),
  ),
)
PATHS.set('/model', new Map([['getModelList', getModelList]]))

export function isApiPath(path: string): boolean {
  return PATHS.has(path)
}

export function answer(path: string, question: Omit<Question, 'data'>, store: Store): Payload {
  const action = question.fields.get('action') ?? ''
  try {
    const handler = PATHS.get(path)?.get(action)
    if (!handler) throw new Refusal(`未知的操作：${action}`)
    const payload = handler({ ...question, data: store.data })
    if (!action.startsWith('get')) store.save()
    return { success: true, message: '', ...payload }
  } catch (failure) {
    if (failure instanceof Refusal) return { success: false, message: failure.message }
    throw failure
  }
}

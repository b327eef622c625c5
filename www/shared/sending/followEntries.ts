import { onScopeDispose } from 'vue'
import { showAlert, showConfirm, showToast } from '../dialogs/dialogs'
import { quote } from '../dialogs/quote'
import type { Source } from '../records/RecordKind'
import { fGetData } from '../requests/fGetData'
import { findEntry } from './lostEntries'
import {
  changeNote,
  dropNote,
  type Finding,
  isSameList,
  justSent,
  lostEntries,
  type SentEntry,
} from './sentEntries'

/** Entries that this page tells of: here, or in their form. */
const followed = new Set<string>()
const inForms = new Set<string>()

/** A page that the browser has kept comes back later, and another one has told the news by then. */
let departures = 0
addEventListener('pagehide', () => {
  departures += 1
  followed.clear()
})

/** The lists on this page, with what loads them again. */
const shown = new Map<Source, () => void>()

/** Loads a list again when it has turned out that an entry stands there. */
export function refreshWhenStored(list: Source, refresh: () => void): void {
  shown.set(list, refresh)
  onScopeDispose(() => shown.delete(list))
}

/** For a form that says itself what becomes of its entry. */
export function followInForm({ id }: SentEntry): void {
  inForms.add(id)
}

/** Wherever the user is by then, they hear once what became of an entry that got no reply. */
export function followEntries(): void {
  for (const entry of lostEntries()) {
    // The form of any other one still has its text, and says that it has to be sent again.
    const isOpen = entry.fate === 'unknown' || !entry.drafts
    if (isOpen && !followed.has(entry.id) && !inForms.has(entry.id)) follow(entry)
  }
}

export async function follow(entry: SentEntry): Promise<void> {
  followed.add(entry.id)
  inForms.delete(entry.id)
  const before = departures
  const finding = await findEntry(entry)
  if (departures > before) return
  if (finding === 'stored') tellStored(entry)
  else if (entry.drafts) tellNews(entry, finding)
  else await offerAgain(entry)
}

/** In words for the user, who may be elsewhere by then. */
function newsOf({ fields: { title, name } }: SentEntry, finding: Finding): string {
  const entry = quote(title ?? name)
  return finding === 'stored' ? `${entry}提交成功` : `没有查到${entry}，请重新提交`
}

export function tellNews(entry: SentEntry, finding: Finding): void {
  showToast(newsOf(entry, finding), { long: true })
}

function tellStored(entry: SentEntry): void {
  tellNews(entry, 'stored')
  for (const [list, refresh] of shown) if (isSameList(list, entry.list)) refresh()
}

/** Only its note still has the text: the form holds the next entry. */
async function offerAgain(entry: SentEntry): Promise<void> {
  const message = newsOf(entry, 'missing')
  const agreed = await showConfirm({ message, no: '不再提交', yes: '重新提交' })
  // Whoever goes back has decided nothing: the next page asks again.
  if (agreed === undefined) return
  if (!agreed) return dropNote(entry)
  if (!lostEntries().some(({ id, time }) => id === entry.id && time === entry.time)) {
    return showAlert('这份内容已在其他窗口处理，请查看列表')
  }
  const again = { ...entry, ...justSent(entry.list) }
  changeNote(entry, again)
  const reply = await fGetData(entry.action, entry.fields)
  if (!reply) return follow(again)
  if (reply.success === false) {
    await showAlert(reply.message)
    return offerAgain(again)
  }
  changeNote(entry, { fate: 'stored' })
  tellStored(entry)
}

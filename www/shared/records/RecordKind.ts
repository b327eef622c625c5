import type { FieldRule } from '../forms/fieldRules'
import type { ActionName, Id, ReplyOf } from '../requests/actions'
import type { Fields } from '../requests/fGetData'

/** Actions that answer records. */
export type ListAction = {
  [Name in ActionName]: ReplyOf<Name> extends { dataList: unknown } ? Name : never
}[ActionName]

/** Where the records of a kind come from. */
export interface Source {
  action: ListAction
  /** What tells the kind from others with the same pages; a part of their addresses and of every request. */
  query?: Record<string, string>
  /** Rows of a page. Without it the server answers all records at once. */
  pageSize?: number
}

/** One whose records come in pages. */
export interface PagedSource extends Source {
  pageSize: number
}

/** A line of a card. The strong one is what people look for. */
export type Line = [label: string, text: string | number | undefined, reads?: 'strong' | 'amount']

/** How a list shows a record, and where a tap on it leads. */
export interface Cards<Row> {
  lines(row: Row): Line[]
  detailPage: string
}

export interface ListPage<Row> extends Cards<Row> {
  /** Title until the list has one of its own. */
  firstTitle: string
  /** Title after a reply, next to the project's name. */
  title(rows: Row[]): string
  add?: { label: string; page: string }
}

/** One field of a record, on a page that shows it and lets its uploader change it. */
export interface DetailField<Row> {
  /** A field without one has no line of its own. */
  label?: string
  of: keyof Row & string
  /** Name in the request that saves the record. A field without one stays as it is. */
  as?: string
  /** A phone's keyboard for plain amounts may have no minus. */
  input?: 'area' | 'amount' | 'signedAmount' | 'moment'
  /** Whoever types only digits changes the amount, and not whether it came in or went out. */
  keepsSign?: boolean
  /** Checked when the field was changed. */
  rule?: FieldRule
}

export interface DetailPage<Row> {
  /** Whether nobody may change the record any more. */
  isClosed?(row: Row): boolean
  firstTitle: string
  /** Title next to the project's name. Without it the first one stays. */
  title?(row: Row): string
  fields: DetailField<Row>[]
  save: { action: ActionName; also?: Fields }
}

interface Named {
  /** Name in the request. */
  as: string
  rule?: FieldRule
}

export interface TextField extends Named {
  hint: string
  input?: 'area' | 'amount' | 'digits' | 'signedAmount'
  /** Checked as the user leaves the field, too. */
  whenLeft?: boolean
}

/** A day and a time of day, sent as one text. */
export interface MomentField extends Named {
  input: 'moment'
  label?: string
  /** Name of the field with the moment before this one, at which its pickers open. */
  after?: string
  hints: [date: string, time: string]
}

export type FormField = TextField | MomentField

/** What the user fills in to add or change something. */
export interface Form {
  action: ActionName
  /** Where a new entry will stand. Without it the form changes what is there already. */
  list?: Source
  /** Sent beside the fields. */
  also: Fields
  fields: FormField[]
  submit: string
  /** Alert after a success. */
  done?: string
  /** Alert after a refusal that came with this message. Without it the message itself. */
  refused?(message: string | undefined): string
}

/** What a page adds to a form's fields. */
export type More = () => Promise<Fields | undefined>

export interface AddPage {
  title: string
  form: Form
  /** The page that follows after a success. Without it the phone goes one page back. */
  next?: string
}

/** All that the pages need to know of one kind of record. */
export interface RecordKind<Row extends { id: Id }> {
  source: PagedSource
  list: ListPage<Row>
  detail: DetailPage<Row>
  add: AddPage
}

/** Days and times of day as the records hold them: "2026-03-09 07:05". */

export interface Moment {
  /** As the pickers take them: year, month and day; hour and minute. */
  date: string[]
  time: string[]
}

/** The moment that a text begins with, and now for whatever it leaves out. */
export function momentOf(text: string, now = new Date()): Moment {
  const [, date, time] = /^(\d{4}-\d{1,2}-\d{1,2})?\D*(\d{1,2}:\d{1,2})?/.exec(text) ?? []
  return {
    date: date
      ? date.split('-').map(padded)
      : [now.getFullYear(), now.getMonth() + 1, now.getDate()].map(padded),
    time: time ? time.split(':').map(padded) : [now.getHours(), now.getMinutes()].map(padded),
  }
}

function padded(part: string | number): string {
  return String(part).padStart(2, '0')
}

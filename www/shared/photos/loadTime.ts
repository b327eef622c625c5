const loaded = new Date()

/** When the page was loaded; the edit requests of records send it as `updatetime`. */
export const loadedAt = getNowFormatDate(loaded)

/** Part of the name of every photo that the page sends. */
export const loadStamp = fileStamp(loaded)

/** As in "2017-07-05 9:3:7": the server expects the time of day without padding. */
export function getNowFormatDate(now: Date): string {
  const day = [now.getFullYear(), padded(now.getMonth() + 1), padded(now.getDate())].join('-')
  return `${day} ${[now.getHours(), now.getMinutes(), now.getSeconds()].join(':')}`
}

/** As in "2017_6_5_3_7": the month counts from 0, and the hour is left out. */
export function fileStamp(now: Date): string {
  return [now.getFullYear(), now.getMonth(), now.getDate(), now.getMinutes(), now.getSeconds()].join('_')
}

function padded(value: number): string {
  return String(value).padStart(2, '0')
}

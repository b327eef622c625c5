import type { MemberSketch, ProjectSketch } from '../sketch'

/**
 * A sample project as tables: one row a line, cells between "|". Times are in days before today, so that the
 * project always looks alive.
 */
export interface ProjectTables {
  projectName: string
  /** Name, mobile number, role, face. */
  people: string
  /** Name and mobile number of those who want to join. */
  waiting?: string
  /** Kind, day, hours, who, title, text, remark, photos. */
  tasks: string
  /** Day, who, title, company, amount, remark. */
  capital?: string
  /** Day, who, title, completed, incurred, outstanding, planned profit, remark. */
  costs?: string
  /** Name, contact, number. */
  suppliers?: string
  /** Supplier, day, who, title, judgement. */
  commitments?: string
  /** Day, who, path. */
  contracts?: string
  drawings?: string
  /** Day, who, path, name. */
  models?: string
}

const DAY = 86_400_000
/** After so many days somebody has read a record and it can't be changed any more. */
const READ_AFTER = 14

export function sketchOf(tables: ProjectTables): ProjectSketch {
  const people = rows(tables.people)
  const person = ([name, mobile, , face]: string[]): MemberSketch => ({
    name,
    mobile,
    email: `${mobile}@pellaro.example`,
    icon: face ? photo(face) : '',
  })
  const documents = (table?: string) => rows(table).map(([, by, path]) => ({ by, file: `/static/${path}` }))
  return {
    projectName: tables.projectName,
    members: people.map((row) => ({ ...person(row), roleId: Number(row[2]) })),
    waiting: rows(tables.waiting).map(person),
    tasks: rows(tables.tasks).map(([type, day, hours, by, title, content, remark, photos = '']) => {
      const [startTime, endTime] = hours.split('-').map((hour) => daysAgo(day, hour))
      const images = photos.split(', ').filter(Boolean).map(photo).join(',')
      const isRead = Number(day) > READ_AFTER ? 1 : 0
      return { type, startTime, endTime, by, title, content, remark, images, isRead }
    }),
    capital: rows(tables.capital).map(([day, by, title, content, money, remark]) => ({
      by,
      title,
      content,
      money,
      remark,
      time: daysAgo(day, '15:00'),
    })),
    costs: rows(tables.costs).map(
      ([day, by, title, completedMoney, happenedMoney, notHappenedMoney, planedMoney, remark]) => ({
        by,
        title,
        completedMoney,
        happenedMoney,
        notHappenedMoney,
        planedMoney,
        remark,
        time: daysAgo(day, '10:00'),
      }),
    ),
    suppliers: rows(tables.suppliers).map(([name, linkMan, mobile]) => ({
      name,
      linkMan,
      mobile,
      commitments: rows(tables.commitments)
        .filter(([supplier]) => supplier === name)
        .map(([, day, by, title, content]) => ({ by, title, content, startTime: daysAgo(day, '11:00') })),
    })),
    contracts: documents(tables.contracts),
    drawings: documents(tables.drawings),
    models: rows(tables.models).map(([day, by, path, modelname]) => ({
      by,
      path,
      modelname,
      createtime: daysAgo(day, '09:30'),
    })),
  }
}

export function rows(table = ''): string[][] {
  const lines = table.split('\n').filter((line) => line.trim() !== '')
  return lines.map((line) => line.split('|').map((cell) => cell.trim()))
}

const photo = (name: string) => `/static/site/${name}.png`

function daysAgo(days: string, time: string): string {
  const day = new Date(Date.now() - Number(days) * DAY)
  return `${day.toLocaleDateString('sv')} ${time}`
}

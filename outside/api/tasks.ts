/*
 * Lists, adds and changes the task records of a project, each of one of four kinds. Image
 * addresses lose this server's origin when they are stored and get the current one back when they
 * are listed.
 */
import { newId, type Task } from '../store'
import {
  field,
  filledField,
  type Handler,
  memberByMobile,
  ownEntry,
  pageOf,
  projectNoOf,
  type Question,
  Refusal,
  toPublic,
  toStored,
  uploader,
} from './question'

const KINDS = ['进度', '安全', '质量', '物资']

export const getTaskList: Handler = (question) => {
  const kind = kindOf(question)
  // Filtered before paging, so that `totalPages` counts this kind alone: with 12 such tasks among
  // 25 and a page size of 10 it is 2, not 3.
  const tasks = question.data.tasks.filter((task) => task.type === kind)
  return pageOf(question, tasks, (task) => {
    const { id, type, title, content, startTime, endTime, remark, isRead } = task
    const images = toPublic(task.images, question)
    return {
      id,
      type,
      title,
      content,
      startTime,
      endTime,
      remark,
      isRead,
      images,
      ...uploader(question, task),
    }
  })
}

export const addTask: Handler = (question) => {
  const { data } = question
  const projectNo = projectNoOf(question)
  const { id: userId } = memberByMobile(question, projectNo)
  const type = kindOf(question)
  data.tasks.push({ id: newId(data), projectNo, userId, type, isRead: 0, ...written(question) })
  return undefined
}

export const editTask: Handler = (question) => {
  const task = ownEntry(question, question.data.tasks)
  // A new task starts with `isRead` 0; once it is 1, even its author can't change it.
  if (task.isRead === 1) throw new Refusal('该记录已被审阅，不能再修改')
  Object.assign(task, written(question))
  return undefined
}

function kindOf(question: Question): string {
  const kind = field(question, 'type')
  if (!KINDS.includes(kind)) throw new Refusal(`未知的记录类型：${kind}`)
  return kind
}

/**
 * The omitted fields can't come from the request's text, so spreading or assigning the result
 * leaves a task's identity, kind and read mark alone.
 */
function written(question: Question): Omit<Task, 'id' | 'projectNo' | 'userId' | 'type' | 'isRead'> {
  return {
    title: filledField(question, 'title', '标题不能为空'),
    content: filledField(question, 'content', '内容不能为空'),
    startTime: field(question, 'starttime'),
    endTime: field(question, 'endtime'),
    remark: field(question, 'remark'),
    images: toStored(field(question, 'images'), question),
  }
}

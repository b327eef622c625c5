import { statSync } from 'node:fs'
import { modelFile } from '../staticFiles'
import type { ProjectDocument } from '../store'
import {
  accountOf,
  type Handler,
  memberByMobile,
  pageOf,
  projectNoOf,
  type Question,
  toPublic,
} from './question'

export const getContractByProjectNo: Handler = (question) => documents(question, question.data.contracts)
export const getDrawingByProjectNo: Handler = (question) => documents(question, question.data.drawings)

function documents(question: Question, entries: ProjectDocument[]) {
  return pageOf(question, entries, ({ file, userId }) => ({
    file: toPublic(file, question),
    name: accountOf(question, userId).name,
  }))
}

export const getModelList: Handler = (question) => {
  const projectNo = projectNoOf(question)
  memberByMobile(question, projectNo)
  const own = question.data.models.filter((model) => model.projectNo === projectNo)
  return {
    modelList: own.map(({ id, path, modelname, createtime, userId }) => ({
      id,
      path,
      modelname,
      modelsize: megabytes(path),
      nickname: accountOf(question, userId).nickname,
      createtime,
    })),
  }
}

function megabytes(path: string): string {
  const file = modelFile(path)
  const size = file ? (statSync(file, { throwIfNoEntry: false })?.size ?? 0) : 0
  return (size / 1e6).toFixed(1)
}

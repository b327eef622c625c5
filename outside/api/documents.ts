/*
 * Lists the contracts, drawings and models of a project. Contracts and drawings come in pages and
 * share one function, while models come all at once, only for members, with a size measured on the
 * disk at each request.
 */
import { existsSync, readdirSync, statSync } from 'node:fs'
import { dirname, extname, join } from 'node:path'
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
  // Called only for its refusal: someone outside the project gets no further.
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

/** Of all its files: a package has a folder of its name beside it, a drawing shares one with them. */
function megabytes(path: string): string {
  const file = modelFile(path)
  if (!file) return '0.0'
  // For `a/b.vkt` the folder is `a/b`, for `a/b.q2d` it is `a`.
  const folder = extname(file) === '.q2d' ? dirname(file) : file.slice(0, -extname(file).length)
  const parts = existsSync(folder) ? readdirSync(folder).map((name) => join(folder, name)) : []
  // The folder of a drawing lists the drawing itself too, and the set keeps it from counting
  // twice. 2,340,000 bytes give "2.3".
  const bytes = [...new Set([file, ...parts])].reduce((sum, part) => sum + statSync(part).size, 0)
  return (bytes / 1e6).toFixed(1)
}

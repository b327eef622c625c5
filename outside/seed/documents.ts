/*
 * Makes the bytes of a sample document from nothing but its path. The file name without extension
 * becomes the title, and words in it, the folder and the extension choose between an elevation, a
 * floor plan and a contract. A contract is a list of lines, which is either set on a PDF page or
 * wrapped into a Word archive.
 */
import { basename, extname } from 'node:path'
import { writeZip, zipEntry } from '../../tools/modelFiles/zip'
import { elevation, floorPlan } from './drawings'
import { PdfPage, writePdf } from './writePdf'

/** A document to its path: its name says what it shows, its extension how it is written. */
export function makeDocument(path: string): Uint8Array {
  const extension = extname(path)
  const title = basename(path, extension)
  // Tested before the folder, so that a title with this word inside the drawings folder gives an
  // elevation and not a plan.
  if (title.includes('立面')) return writePdf([elevation(title)])
  if (path.startsWith('图纸/')) return writePdf([floorPlan(title, title.includes('平面'))])
  return extension === '.docx' ? wordFile(contract(title)) : writePdf([printed(contract(title))])
}

/**
 * The title must stay first: both writers treat the first line as the heading.
 */
function contract(title: string): string[] {
  return [
    title,
    '甲方（发包、采购或承租方）：滨江建设工程有限公司',
    '乙方（承包、供货或出租方）：见签字页',
    '一、标的：按本工程图纸、清单和甲方书面通知执行。',
    '二、期限：自签订之日起至工程竣工验收合格之日止。',
    '三、质量：符合国家现行标准和设计要求，进场材料须附质量证明文件。',
    '四、价款：按双方确认的工程量或送货单结算，每月二十五日对账。',
    '五、付款：对账后三十日内支付百分之八十，余款在验收合格后付清。',
    '六、安全：乙方人员进入现场须佩戴安全帽，服从甲方安全管理。',
    '七、违约：任何一方违约，应赔偿对方因此受到的直接损失。',
    '八、争议：协商解决；协商不成的，提交工程所在地人民法院。',
    '九、本合同一式四份，双方各执两份，签字盖章后生效。',
    '甲方（盖章）：　　　　　　　　乙方（盖章）：',
  ]
}

function printed([title, ...lines]: string[]): PdfPage {
  // Centres the title on a page 595 wide: at size 20 a full-width character takes 20, half of it
  // 10, so six characters start at 297 - 60 = 237.
  const page = new PdfPage(595, 842).text(297 - title.length * 10, 90, 20, title)
  // The twelve lines after the title stand 34 apart and end at 140 + 11 * 34 = 514, well within
  // the height of 842. Nothing here wraps a line or starts a second page.
  lines.forEach((line, i) => {
    page.text(72, 140 + i * 34, 12, line)
  })
  return page
}

function wordFile(lines: string[]): Uint8Array {
  const text = (name: string, content: string) =>
    zipEntry(
      name,
      new TextEncoder().encode(`<?xml version="1.0" encoding="UTF-8" standalone="yes"?>${content}`),
    )
  const format = 'http://schemas.openxmlformats.org'
  const mainPart = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml'
  // Word counts sizes in half points, so 40 is the same 20 points as in the PDF.
  const paragraphs = lines.map((line, i) => {
    const style =
      i === 0
        ? ['<w:pPr><w:jc w:val="center"/></w:pPr>', '<w:rPr><w:b/><w:sz w:val="40"/></w:rPr>']
        : ['', '']
    return `<w:p>${style[0]}<w:r>${style[1]}<w:t>${line}</w:t></w:r></w:p>`
  })
  // The smallest package Word needs: the content types, a relationship that leads to the main
  // part, and that part. The name word/document.xml has to agree in all three.
  return writeZip([
    text(
      '[Content_Types].xml',
      `<Types xmlns="${format}/package/2006/content-types">` +
        '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
        `<Override PartName="/word/document.xml" ContentType="${mainPart}"/></Types>`,
    ),
    text(
      '_rels/.rels',
      `<Relationships xmlns="${format}/package/2006/relationships"><Relationship Id="r1" ` +
        `Type="${format}/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>`,
    ),
    text(
      'word/document.xml',
      `<w:document xmlns:w="${format}/wordprocessingml/2006/main"><w:body>${paragraphs.join('')}</w:body></w:document>`,
    ),
  ])
}

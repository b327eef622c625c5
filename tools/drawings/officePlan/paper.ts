/*
 * Fills the paper around the two views with frame, captions, title block, room table, legend,
 * north sign and picture, each at a fixed place. Heights grow upwards, so tables and lists run
 * down by subtracting from their anchor. The room table alone depends on the data, and gets longer
 * downwards with the number of rooms.
 */
import { rectangle } from '../../buildings/elements/walls'
import type { Flat } from '../../buildings/Solid'
import { title } from '../annotations'
import { fill, hatch } from '../rings'
import type { Ink, View } from '../Sheet'
import { FRAME } from './inks'
import type { Room } from './rooms'

/** What stands on the sheet around its two views, in millimetres. */

const THIN: Ink = { ...FRAME, weight: 0.18 }
const BOLD: Ink = { ...FRAME, weight: 0.7 }

/**
 * Plain words that follow no constant: when wall thicknesses or the floors covered change in the
 * building, these lines have to be changed by hand.
 */
const NOTES = [
  '说明：',
  '1. 尺寸单位为毫米，面积单位为平方米。',
  '2. 本图用于二层至八层，会议室位置各层不同。',
  '3. 外墙厚400，核心筒墙厚250，隔墙厚120。',
]

export function drawPaper(paper: View, rooms: readonly Room[]): void {
  // Leaves 25 on the left and 10 on the other sides of the 841 by 594 sheet.
  paper.ring({ ...FRAME, weight: 1 }, rectangle(25, 10, 806, 574))
  // The scales are typed here and have to agree with the views in officePlan.ts: 10 mm to a metre
  // is 1:100, 50 mm is 1:20.
  title(paper, FRAME, '标准层平面图', '1:100', [314, 232])
  title(paper, FRAME, '楼梯间详图', '1:20', [705, 108])
  // 631 + 200 reaches 831, the right edge of the frame.
  drawTitleBlock(paper, [631, 10])
  drawRooms(paper, rooms, [330, 198])
  drawLegend(paper, [435, 141])
  for (const [i, line] of NOTES.entries()) paper.text(THIN, line, [435, 191 - 9 * i], { size: 4.5 })
  drawNorth(paper, [560, 222])
  paper.image({ ...FRAME, layer: '图片' }, 'office', [45, 198], 260, 130)
  // The picture is placed by its upper left corner, the ring by its lower left: 198 - 130 = 68.
  paper.ring({ ...THIN, layer: '图片' }, rectangle(45, 68, 260, 130))
  paper.text(FRAME, '效果图', [175, 58], { size: 5, align: 'middle' })
}

function drawTitleBlock(paper: View, [x, y]: Flat): void {
  // `column` and `row` are distances in millimetres from the block's lower left corner, not
  // indices.
  const cell = (column: number, row: number, width: number, height: number, text: string, size = 4.5) => {
    const corner: Flat = [x + column, y + row]
    paper.ring(THIN, rectangle(...corner, width, height))
    const middle: Flat = [corner[0] + width / 2, corner[1] + height / 2]
    paper.text(THIN, text, middle, { size, align: 'centre' })
  }
  cell(0, 60, 200, 16, '滨江建筑设计院', 7)
  cell(0, 46, 35, 14, '工程名称')
  cell(35, 46, 165, 14, '滨江花园配套办公楼', 6)
  cell(0, 32, 35, 14, '图名')
  cell(35, 32, 165, 14, '办公楼标准层平面图', 6)
  const rows = [
    ['设计', '孙志远', '比例', '1:100 1:20'],
    ['校对', '李海涛', '图号', '建施-04'],
    ['审核', '陈立新', '图幅', 'A1'],
  ]
  rows.forEach((texts, row) => {
    const columns = [0, 35, 100, 135, 200]
    texts.forEach((text, i) => {
      // The first row is the highest: its offset is 2 * 32 / 3, about 21.3, and the last stands at
      // 0. Widths are the gaps between neighbouring columns, 35 and 65 in turn.
      cell(columns[i], (32 / 3) * (2 - row), columns[i + 1] - columns[i], 32 / 3, text)
    })
  })
  paper.ring(BOLD, rectangle(x, y, 200, 76))
}

function drawRooms(paper: View, rooms: readonly Room[], [x, y]: Flat): void {
  const rows = [['房间', '面积'], ...rooms.map(({ name, area }) => [name, area.toFixed(1)])]
  rows.forEach(([name, area], i) => {
    // The lower edge of row i, with the header as row 0. Six rooms make seven rows, so the table
    // ends 63 below its anchor.
    const low = y - 9 * (i + 1)
    paper.line(THIN, [x, low], [x + 75, low])
    paper.text(THIN, name, [x + 4, low + 3], { size: 4 })
    paper.text(THIN, area, [x + 71, low + 3], { size: 4, align: 'right' })
  })
  paper.line(THIN, [x + 45, y], [x + 45, y - 9 * rows.length])
  paper.ring({ ...FRAME, weight: 0.5 }, rectangle(x, y - 9 * rows.length, 75, 9 * rows.length))
}

function drawLegend(paper: View, [x, y]: Flat): void {
  const sample = (row: number) => rectangle(x, y - 11 * row, 16, 6)
  const names = ['钢筋混凝土', '砖墙', '隔墙', '玻璃幕墙']
  for (const [i, name] of names.entries()) paper.text(THIN, name, [x + 21, y - 11 * i + 1.3], { size: 4.5 })
  fill(paper, FRAME, [sample(0)])
  // 1.2 mm is the plan's hatching of 0.12 m at 10 mm to a metre, so the sample looks like the
  // exterior walls.
  hatch(paper, { ...FRAME, weight: 0.1 }, [sample(1)], 1.2)
  for (const row of [0, 1, 2]) paper.ring({ ...FRAME, weight: row === 1 ? 0.5 : 0.35 }, sample(row))
  paper.ring({ ...THIN, color: 0x2f6f8f }, sample(3))
  // The fourth sample spans y - 33 to y - 27; this line halves it.
  paper.line({ ...THIN, color: 0x2f6f8f }, [x, y - 30], [x + 16, y - 30])
}

function drawNorth(paper: View, [x, y]: Flat): void {
  paper.circle(THIN, [x, y], 11)
  // The tip touches the circle, and the lower corners, about 10.95 from the centre, stay just
  // inside its radius of 11.
  paper.area(
    FRAME,
    [
      [x, y + 11],
      [x - 1.8, y - 10.8],
      [x + 1.8, y - 10.8],
    ],
    [0, 1, 2],
  )
  paper.text(FRAME, '北', [x, y + 16], { size: 6, align: 'centre' })
}

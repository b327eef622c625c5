/*
 * Holds the catalogue that gives an element's kind its bilingual category, name and material, and
 * builds the properties that describe single elements. KINDS is filled once, when the module
 * loads, by calling kind with the category constants above it. Its keys are the names that the
 * house and the office pass to storey.add, and KindName is derived from them, so the table and the
 * type can't drift apart.
 */
import type { Property } from '../modelFiles/properties'

/** What elements are, in Chinese and English: category, name and what all of a kind have in common. */
export interface Kind {
  /**
   * One of the constants below, Chinese first and English after it.
   */
  category: string
  name: string
  /**
   * Describes the kind as a whole. It is separate from the MaterialName that each piece is drawn
   * with.
   */
  material: string
  /** Hours. */
  fireRating?: number
}

/**
 * Each category is spelled once here, so its kinds carry the identical string, and a change
 * reaches all of them. The constants have to stand above KINDS, which reads them while the module
 * loads.
 */
const WALLS = '墙 Walls'
/**
 * Kept apart from WALLS: panels, mullions and spandrels form a category of their own.
 */
const CURTAIN = '幕墙 Curtain walls'
const FLOORS = '楼板 Floors'
const ROOFS = '屋顶 Roofs'
const STRUCTURE = '结构 Structure'
const STAIRS = '楼梯 Stairs'
const DOORS = '门 Doors'
const WINDOWS = '窗 Windows'
/**
 * Wider than its label: diffusers and air handling units belong here too.
 */
const AIR = '风管 Ducts'
/**
 * Takes in the sprinkler heads as well as the pipes.
 */
const WATER = '管道 Pipes'
/**
 * Covers monitors and solar panels besides lamps and cable trays.
 */
const POWER = '电气 Electrical'
const SANITARY = '卫浴 Sanitary'
const FURNITURE = '家具 Furniture'
const KITCHEN = '厨房 Kitchen'
const SITE = '场地 Site'
/**
 * Plants in pots are filed here whether they stand in a room or on the terrace.
 */
const PLANTS = '植物 Planting'
const LIFTS = '电梯 Lifts'

/**
 * The satisfies clause checks every entry against Kind but keeps the exact keys, which a plain
 * annotation as Record would widen to string. kind may be called here before its declaration
 * because function declarations are hoisted.
 */
export const KINDS = {
  exteriorWall: kind(WALLS, '外墙 Exterior wall', '砌块抹灰 Rendered masonry', 2),
  interiorWall: kind(WALLS, '内墙 Interior wall', '石膏板 Plasterboard', 1),
  coreWall: kind(WALLS, '核心筒墙 Core wall', '钢筋混凝土 Reinforced concrete', 3),
  parapet: kind(WALLS, '女儿墙 Parapet wall', '钢筋混凝土 Reinforced concrete', 2),
  glassPanel: kind(CURTAIN, '玻璃嵌板 Glass panel', '中空玻璃 Insulating glass'),
  mullion: kind(CURTAIN, '竖梃 Mullion', '铝合金 Aluminium'),
  spandrel: kind(CURTAIN, '层间板 Spandrel', '铝板 Aluminium sheet', 1),
  slab: kind(FLOORS, '楼板 Floor slab', '钢筋混凝土 Reinforced concrete', 2),
  flooring: kind(FLOORS, '地面 Flooring', '木地板 Timber'),
  ceilingTile: kind(FLOORS, '吊顶板 Ceiling tile', '矿棉板 Mineral fibre'),
  roof: kind(ROOFS, '坡屋面 Pitched roof', '陶瓦 Clay tiles', 1),
  roofTrim: kind(ROOFS, '檐口 Eaves', '木 Timber'),
  gutter: kind(ROOFS, '檐沟 Gutter', '锌板 Zinc'),
  chimney: kind(ROOFS, '烟囱 Chimney', '砖 Brick', 2),
  foundation: kind(STRUCTURE, '基础 Foundation', '钢筋混凝土 Reinforced concrete'),
  column: kind(STRUCTURE, '结构柱 Column', '钢筋混凝土 Reinforced concrete', 3),
  beam: kind(STRUCTURE, '结构梁 Beam', '钢 Steel', 2),
  rafter: kind(STRUCTURE, '椽 Rafter', '木 Timber'),
  grid: kind(STRUCTURE, '轴网 Grid', ''),
  stair: kind(STAIRS, '楼梯段 Stair flight', '钢筋混凝土 Reinforced concrete', 2),
  landing: kind(STAIRS, '平台 Landing', '钢筋混凝土 Reinforced concrete', 2),
  railing: kind(STAIRS, '栏杆 Railing', '不锈钢 Stainless steel'),
  door: kind(DOORS, '单扇门 Single door', '木 Timber'),
  glassDoor: kind(DOORS, '玻璃门 Glass door', '钢化玻璃 Toughened glass'),
  window: kind(WINDOWS, '平开窗 Casement window', '铝合金 Aluminium'),
  roofWindow: kind(WINDOWS, '天窗 Roof window', '铝合金 Aluminium'),
  lift: kind(LIFTS, '客梯 Passenger lift', '不锈钢 Stainless steel'),
  liftDoor: kind(LIFTS, '层门 Landing door', '不锈钢 Stainless steel', 1),
  duct: kind(AIR, '矩形风管 Rectangular duct', '镀锌钢板 Galvanised steel'),
  diffuser: kind(AIR, '散流器 Diffuser', '铝合金 Aluminium'),
  airUnit: kind(AIR, '空调机组 Air handling unit', '钢板 Sheet steel'),
  waterPipe: kind(WATER, '给水管 Water pipe', '铜 Copper'),
  sprinklerPipe: kind(WATER, '喷淋管 Sprinkler pipe', '钢 Steel'),
  sprinkler: kind(WATER, '喷头 Sprinkler head', '黄铜 Brass'),
  solarPanel: kind(POWER, '光伏板 Solar panel', '单晶硅 Monocrystalline silicon'),
  lamp: kind(POWER, '灯具 Luminaire', '铝合金 Aluminium'),
  cableTray: kind(POWER, '电缆桥架 Cable tray', '镀锌钢板 Galvanised steel'),
  computer: kind(POWER, '显示器 Monitor', '塑料 Plastic'),
  toilet: kind(SANITARY, '坐便器 Toilet', '陶瓷 Ceramic'),
  basin: kind(SANITARY, '洗手盆 Washbasin', '陶瓷 Ceramic'),
  bath: kind(SANITARY, '浴缸 Bathtub', '亚克力 Acrylic'),
  kitchenUnit: kind(KITCHEN, '橱柜 Kitchen unit', '木 Timber'),
  appliance: kind(KITCHEN, '电器 Appliance', '不锈钢 Stainless steel'),
  table: kind(FURNITURE, '桌 Table', '橡木 Oak'),
  ovalTable: kind(FURNITURE, '椭圆桌 Oval table', '橡木 Oak'),
  desk: kind(FURNITURE, '办公桌 Desk', '橡木 Oak'),
  chair: kind(FURNITURE, '椅 Chair', '木 Timber'),
  officeChair: kind(FURNITURE, '办公椅 Office chair', '织物 Fabric'),
  sofa: kind(FURNITURE, '沙发 Sofa', '织物 Fabric'),
  bed: kind(FURNITURE, '床 Bed', '橡木 Oak'),
  wardrobe: kind(FURNITURE, '柜 Cabinet', '橡木 Oak'),
  shelf: kind(FURNITURE, '书架 Bookcase', '橡木 Oak'),
  rug: kind(FURNITURE, '地毯 Rug', '羊毛 Wool'),
  counter: kind(FURNITURE, '前台 Reception desk', '橡木 Oak'),
  ground: kind(SITE, '地面 Ground', ''),
  paving: kind(SITE, '铺装 Paving', '花岗岩 Granite'),
  road: kind(SITE, '道路 Road', '沥青 Asphalt'),
  canopy: kind(SITE, '雨篷 Canopy', '钢 Steel'),
  bench: kind(SITE, '长椅 Bench', '木 Timber'),
  parasol: kind(SITE, '遮阳伞 Parasol', '织物 Fabric'),
  car: kind(SITE, '汽车 Car', ''),
  tree: kind(PLANTS, '乔木 Tree', ''),
  hedge: kind(PLANTS, '绿篱 Hedge', ''),
  pottedPlant: kind(PLANTS, '盆栽 Potted plant', ''),
} as const satisfies Record<string, Kind>

/**
 * A new entry in KINDS extends this union by itself; renaming a key turns up as a type error
 * wherever the old name is used as a KindName.
 */
export type KindName = keyof typeof KINDS

/**
 * Without a rating the result still has the key fireRating, with the value undefined, so test the
 * value and not the key's presence.
 */
function kind(category: string, name: string, material: string, fireRating?: number): Kind {
  return { category, name, material, fireRating }
}

/**
 * Rounds to whole millimetres, which also removes floating-point tails: 2.34567 becomes 2.346. The
 * value stays a number, with its unit beside it.
 */
export function length(name: string, metres: number): Property {
  return { name, category: '尺寸 Dimensions', value: Math.round(metres * 1000) / 1000, units: 'm' }
}

/**
 * The value is passed on as it is, and no units are set.
 */
export function text(name: string, value: string): Property {
  return { name, category: '标识数据 Identity', value }
}

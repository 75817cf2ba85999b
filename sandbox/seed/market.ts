/*
 * Lists second-hand posts as short rows and expands them with posts(), which adds the type, splits
 * the icons and picks colours for the pictures. The three calls are joined into one list, type 3
 * first, then 1, then 2.
 */
import type { Tone } from '../kit'

interface PostSeed {
  /**
   * Type 1 rows look for something and type 2 rows offer it, while type 3, the platform's choice,
   * mixes both.
   */
  type: 1 | 2 | 3
  /**
   * Undefined in most rows. The last four of type 2 set 0, 1, 3 and 4, so that posts in other
   * states exist too.
   */
  status?: number
  title: string
  description: string
  icons: string[]
  tones: Tone[]
  price: number
}

/**
 * The price stands before the icons here, and the optional status comes last.
 */
type Line = [title: string, description: string, price: number, icons: string, status?: number]

const tones: Tone[] = ['wheat', 'honey', 'peach', 'rose']
/**
 * The colours start at i % 4 and run for one to three entries, cut off at the end of the list: row
 * 1 gets honey and peach, row 2 asks for three from peach on but gets peach and rose. The start is
 * at most 3, so no post is left without a colour. The 4 has to follow the length of tones.
 */
const posts = (type: 1 | 2 | 3, lines: Line[]): PostSeed[] =>
  lines.map(([title, description, price, icons, status], i) => ({
    type,
    status,
    title,
    description,
    price,
    icons: icons.split(' '),
    tones: tones.slice(i % 4, (i % 4) + 1 + (i % 3)),
  }))

/** What bakers sell, look for, and what the platform recommends. */
export const marketPosts: PostSeed[] = [
  ...posts(3, [
    ['店铺转让 整套设备可带走', '社区面包店，营业三年，客源稳定，因回老家转让。', 68000, 'department-store bread'],
    ['九成新风炉 可试机', '四盘热风炉，用了半年，换大炉出。', 2600, 'cooking fire'],
    ['收二手发酵箱', '十六盘左右，要求控温准。', 1800, 'thermometer bread'],
    ['商用厨师机 20升', '打面力道足，附三种搅拌头。', 3200, 'gear bread'],
    ['玻璃展示柜 1.2米', '灯带正常，自提。', 900, 'shortcake candle'],
    ['转让吐司模具一批', '450克带盖，共三十个。', 480, 'bread package'],
    ['求购压面机', '酥皮用，台式即可。', 2200, 'croissant gear'],
    ['烘焙教室场地分时出租', '可容纳八人，设备齐全。', 300, 'cook cupcake'],
    ['咖啡机半自动双头', '定期保养，出杯稳定。', 7800, 'hot-beverage'],
    ['收纸箱和蛋糕盒尾货', '六寸八寸都要。', 200, 'package'],
    ['冷藏操作台', '1.5米双温，制冷快。', 1900, 'snowflake'],
    ['转让裱花嘴整套', '不锈钢，八十件。', 120, 'birthday-cake'],
  ]),
  ...posts(1, [
    ['求购二手打蛋机', '七升以上，电机完好。', 600, 'egg gear'],
    ['找一台单层烤箱', '温差小，能做欧包。', 1500, 'baguette-bread fire'],
    ['收醒发篮', '圆形二十个左右。', 150, 'baguette-bread'],
    ['求购烤盘架车', '十六层，带轮。', 350, 'shopping-cart'],
    ['长期收鸡蛋托', '三十枚装，干净即可。', 30, 'egg'],
    ['求购封口机', '手压式，袋宽三十厘米。', 80, 'package'],
    ['收冰淇淋展示柜', '六格以上。', 2800, 'soft-ice-cream'],
    ['求购小型磨粉机', '做全麦用。', 900, 'sheaf-of-rice gear'],
    ['找人合拼黄油', '整箱分装，同城。', 400, 'butter'],
    ['求购电子秤', '精度0.1克。', 60, 'balance-scale'],
    ['收二手冰柜', '卧式三百升。', 700, 'snowflake'],
    ['求购切片机', '吐司用，十二毫米。', 1100, 'bread kitchen-knife'],
  ]),
  ...posts(2, [
    ['七升厨师机 用了一年', '换大机器，附打蛋球。', 880, 'gear egg'],
    ['发酵箱 十六盘', '控温控湿正常。', 1300, 'thermometer bread'],
    ['慕斯圈不锈钢一套', '四到十寸。', 90, 'shortcake'],
    ['出黄油整箱 临期两月', '冷冻保存，自提优惠。', 420, 'butter'],
    ['双层电烤箱', '上下火独立控温。', 2100, 'fire bread'],
    ['巧克力调温机', '五公斤，少用。', 1600, 'chocolate-bar'],
    ['转让收银机', '带钱箱和打印机。', 650, 'receipt'],
    ['不锈钢工作台', '1.8米，无磕碰。', 380, 'kitchen-knife'],
    ['月饼模具整套', '五十到一百克。', 150, 'moon-cake'],
    ['面粉二十五公斤多买两袋', '高筋，未开封。', 150, 'sheaf-of-rice'],
    ['果酱机', '小批量，易清洗。', 990, 'strawberry'],
    ['蛋糕转台 两个', '铝合金，转动顺滑。', 70, 'birthday-cake'],
    ['打包台 草稿', '尺寸待量。', 200, 'package', 0],
    ['吧台椅四把', '铁艺，稳固。', 240, 'chair', 1],
    ['烤箱 图片不清', '待重新拍照。', 1200, 'fire', 3],
    ['旧招牌灯箱', '已有人预定。', 300, 'light-bulb', 4],
  ]),
]

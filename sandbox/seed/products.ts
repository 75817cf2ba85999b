/*
 * Holds what the sandbox sells as static data: a tree of three category levels with products at
 * the leaves, and a flatter table of services. Both are written with p(), so a service has the
 * same shape as a product. Rows carry no ids. They refer to their shop by seed name, and other
 * seeds find them by label or by words in their name, which makes those texts more than
 * decoration. Specs, prices and stock are packed into one string per row that is stored here
 * unparsed.
 */
import type { Tone } from '../kit'

/**
 * The skus string has its own small grammar. Entries are separated by a comma and a space, and the
 * spec ends at '='. Since a spec may contain a slash or a space itself, as in '6寸 50套/箱=168/20',
 * the '=' has to be found before the slash between price and stock: here the spec is '6寸 50套/箱',
 * the price 168 and the stock 20. With two groups not every combination needs to exist: the jam
 * labelled 'multi' lists five of six, leaving out 5kg with mango, and gives 1kg with blueberry a
 * stock of 0.
 */
export interface ProductSeed {
  /**
   * The seed orders look products up by this text with its spaces removed, so rewording a name can
   * stop the seeding with an error. A name may contain '×', as '全脂纯牛奶 1L×12' does, but the words
   * in an order have to stop before it, because the order text is split there. Two names that
   * share the same words are told apart only by their order in the catalogue: '可可粉' alone would
   * fit both the alkalised and the natural cocoa. The name is also drawn on the detail picture and
   * serves as its alt text.
   */
  name: string
  /**
   * The maker and not the seller: one brand can be sold by several shops, as 雪岭牧场 is by 'full' and
   * by 'broken'. The general product text begins its paragraph with the brand, so it has to read
   * well directly before '精选原料'.
   */
  brand: string
  /** the shop's name in the seed data, without "shop." */
  shop: string
  /** emoji of the pictures, the product itself first */
  icons: string[]
  /**
   * The colour of the product's own pictures, chosen apart from that of its top category: the T65
   * flour is 'sky' within a category that is 'wheat'. It goes to picture() together with the
   * icons.
   */
  tone: Tone
  /** "规格=price/stock"; with two spec groups "规格·口味=price/stock" */
  skus: string
  /** the seed name, without "spu." */
  label?: string
  /** sold by: 袋, 箱, 斤 … */
  unit?: string
  /**
   * Three rows set it, to 5 each time. The honey labelled 'low' has a stock of 3, so its stock is
   * smaller than its minimum; raising that stock to 5 or more would lose the case. The walnuts
   * have the same minimum with 400 in stock, and the seed order for them takes 10.
   */
  min?: number
  /**
   * Set on one row, the cake box labelled 'step', with a minimum of 5 and a step of 2. The minimum
   * is not a multiple of the step, so counting from the minimum (5, 7, 9) gives other quantities
   * than counting from zero (6, 8, 10). Changing either number to make them divide would hide that
   * difference.
   */
  step?: number
  /**
   * Just the kind of promotion. The row has no reduced price, end time or tiers, and the price in
   * skus is a single figure per spec, so those details have to come from whatever reads this. Left
   * out, the product has no promotion, as is the case for the services.
   */
  promotion?: 'LIMITED_TIME' | 'TIER_PRICE'
  /**
   * Three parts from large to small, province, city and county, with one space between them: '山东省
   * 滨州市 邹平市'. The rows that give an origin all have the three parts, so a new one should not skip
   * a level.
   */
  origin?: string
  /**
   * No row below writes 'room'; goods are marked 'cool' or 'frozen', and the others leave the
   * field out. A reader of this data therefore has to handle a missing value as well as the three
   * named ones.
   */
  storage?: 'room' | 'cool' | 'frozen'
  /**
   * Whole months, given on five rows that are also stored 'cool': 1 for the yoghurt, 9 for two
   * creams and 18 for two dark chocolates. The other rows leave it out, among them many that are
   * food, so an absent value doesn't mean that the goods keep for ever.
   */
  months?: number
  /**
   * A flag without a file name, so the row doesn't say which clip is meant. It is independent of
   * the detail text: the document of the toast flour contains a video although its row doesn't set
   * this.
   */
  hasVideo?: boolean
}

/**
 * Takes the six required values by position and the rest as named options, which keeps a row
 * short. The type of the options leaves out those six names, so a row that tries to set one of
 * them twice in its literal doesn't compile. Icons are split at each single space: 'cookie
 * sheaf-of-rice' becomes two names, and a doubled space would add an empty one. The skus text is
 * passed on as it is, so a mistake in it is not noticed here. Options that a row omits are absent
 * from the result, without defaults.
 */
const p = (
  name: string,
  brand: string,
  shop: string,
  icons: string,
  tone: Tone,
  skus: string,
  more: Omit<Partial<ProductSeed>, 'name' | 'brand' | 'shop' | 'icons' | 'tone' | 'skus'> = {},
): ProductSeed => ({ name, brand, shop, icons: icons.split(' '), tone, skus, ...more })

/** Top category → second → third → products. */
export const catalogue: Record<
  string,
  { icon: string; tone: Tone; groups: Record<string, Record<string, ProductSeed[]>> }
> = {
  面粉谷物: {
    icon: 'sheaf-of-rice',
    tone: 'wheat',
    groups: {
      高筋面粉: {
        吐司面包粉: [
          p(
            '日式吐司高筋粉 蛋白质12.8%',
            '金穗坊',
            'full',
            'bread sheaf-of-rice',
            'wheat',
            '5kg/袋=39.8/460, 25kg/袋=169/180',
            { label: 'document', unit: '袋', origin: '山东省 滨州市 邹平市' },
          ),
          p(
            '石磨高筋面包粉 低温慢磨',
            '谷野',
            'old',
            'sheaf-of-rice bagel',
            'honey',
            '2.5kg/袋=26.5/320, 25kg/袋=178/90',
            { unit: '袋', origin: '河南省 郑州市 荥阳市', hasVideo: true },
          ),
        ],
        欧包可颂粉: [
          p(
            'T65 法式传统面粉',
            '法兰诺',
            'full',
            'baguette-bread sheaf-of-rice',
            'sky',
            '1kg/袋=15.9/600, 25kg/袋=265/64',
            { label: 'video', unit: '袋', promotion: 'LIMITED_TIME' },
          ),
          p(
            'T55 可颂起酥专用粉',
            '法兰诺',
            'old',
            'croissant sheaf-of-rice',
            'cream',
            '1kg/袋=14.9/380, 25kg/袋=248/52',
            { unit: '袋', hasVideo: true },
          ),
        ],
      },
      低筋面粉: {
        蛋糕饼干粉: [
          p(
            '戚风蛋糕低筋粉 细腻免筛',
            '金穗坊',
            'full',
            'shortcake egg',
            'peach',
            '1kg/袋=9.9/980, 5kg/袋=42/410, 25kg/袋=158/120',
            { unit: '袋' },
          ),
          p('曲奇饼干专用粉', '谷野', 'old', 'cookie sheaf-of-rice', 'honey', '2.5kg/袋=23.8/260', { unit: '袋' }),
        ],
      },
      杂粮预拌: {
        全麦杂粮: [
          p(
            '石磨全麦粉 含麦麸胚芽',
            '谷野',
            'full',
            'flatbread sheaf-of-rice',
            'cocoa',
            '1kg/袋=12.8/540, 10kg/袋=108/75',
            { unit: '袋' },
          ),
          p('黑麦面粉 1150型', '谷野', 'old', 'bagel ear-of-corn', 'sage', '1kg/袋=16.8/210, 25kg/袋=318/24', {
            unit: '袋',
            promotion: 'TIER_PRICE',
          }),
        ],
        预拌粉: [
          p('韩式麻薯预拌粉 加水即烤', '金穗坊', 'full', 'rice-cracker egg', 'lilac', '1kg/袋=21.9/730', {
            label: 'single',
            unit: '袋',
          }),
          p('华夫松饼预拌粉', '金穗坊', 'old', 'waffle pancakes', 'lemon', '1kg/袋=18.5/300, 5kg/箱=86/60', {
            unit: '袋',
          }),
        ],
      },
    },
  },
  黄油奶酪: {
    icon: 'butter',
    tone: 'lemon',
    groups: {
      黄油: {
        发酵黄油: [
          p('草饲发酵黄油 82%乳脂', '雪岭牧场', 'full', 'butter cow-face', 'lemon', '454g/块=32.8/520, 5kg/箱=338/46', {
            label: 'html',
            storage: 'frozen',
            unit: '块',
            origin: '内蒙古自治区 呼和浩特市 和林格尔县',
          }),
          p('淡味黄油 大包装', '北纬牧歌', 'broken', 'butter bread', 'cream', '1kg/块=62/300, 25kg/箱=1480/12', {
            storage: 'frozen',
            unit: '块',
            promotion: 'TIER_PRICE',
          }),
        ],
        片状黄油: [
          p('可颂起酥片状黄油 84%', '法兰诺', 'full', 'butter croissant', 'peach', '1kg/片=79/240, 10kg/箱=758/30', {
            storage: 'frozen',
            unit: '片',
            promotion: 'LIMITED_TIME',
          }),
          p('片状起酥油 耐高温易操作', '北纬牧歌', 'broken', 'croissant butter', 'sky', '1kg/片=29.9/310', {
            storage: 'cool',
            unit: '片',
          }),
        ],
      },
      奶酪: {
        奶油奶酪: [
          p(
            '奶油奶酪 巴斯克芝士蛋糕用',
            '雪岭牧场',
            'full',
            'cheese-wedge shortcake',
            'rose',
            '1kg/块=52.8/420, 12kg/箱=598/26',
            { storage: 'cool', unit: '块', promotion: 'LIMITED_TIME', hasVideo: true },
          ),
          p('马斯卡彭奶酪 提拉米苏用', '北纬牧歌', 'broken', 'custard cheese-wedge', 'cocoa', '500g/盒=36.8/180', {
            storage: 'cool',
            unit: '盒',
          }),
          p('奶油芝士 咸香涂抹型', '雪岭牧场', 'broken', 'bagel cheese-wedge', 'mint', '2kg/盒=98/90', {
            storage: 'cool',
            unit: '盒',
          }),
        ],
        披萨芝士: [
          p(
            '马苏里拉芝士碎 拉丝持久',
            '雪岭牧场',
            'full',
            'pizza cheese-wedge',
            'honey',
            '450g/袋=25.9/610, 3kg/袋=138/80',
            { storage: 'frozen', unit: '袋' },
          ),
          p('帕玛森芝士粉', '北纬牧歌', 'broken', 'spaghetti cheese-wedge', 'lemon', '1kg/袋=76/140', {
            storage: 'cool',
            unit: '袋',
          }),
          p('切达芝士片 84片装', '北纬牧歌', 'broken', 'hamburger cheese-wedge', 'peach', '1.04kg/包=49.9/220', {
            storage: 'cool',
            unit: '包',
          }),
        ],
      },
    },
  },
  糖与糖浆: {
    icon: 'candy',
    tone: 'rose',
    groups: {
      砂糖糖粉: {
        细砂糖: [
          p(
            '烘焙细砂糖 易溶不结块',
            '糖语',
            'full',
            'candy spoon',
            'sky',
            '1kg/袋=8.9/1200, 5kg/袋=39/360, 30kg/袋=208/70',
            { label: 'plain', unit: '袋', origin: '广西壮族自治区 崇左市 扶绥县' },
          ),
          p('古法赤砂糖', '糖语', 'old', 'candy herb', 'cocoa', '500g/袋=9.8/340, 5kg/袋=78/60', { unit: '袋' }),
        ],
        糖粉: [
          p('防潮糖粉 装饰用', '糖语', 'full', 'doughnut snowflake', 'lilac', '500g/袋=12.5/480', {
            unit: '袋',
            promotion: 'LIMITED_TIME',
          }),
          p('细糖霜粉 糖霜饼干用', '糖语', 'old', 'cookie candy', 'rose', '1kg/袋=13.9/290', { unit: '袋' }),
        ],
      },
      糖浆蜜酱: {
        蜂蜜糖浆: [
          p('洋槐蜂蜜 大桶装', '蜜枝', 'full', 'honey-pot honeybee', 'honey', '2.5kg/桶=96/3', {
            label: 'low',
            unit: '桶',
            min: 5,
            origin: '陕西省 延安市 宜川县',
          }),
          p('桂花蜜酱', '蜜枝', 'bare', 'honey-pot blossom', 'lemon', '1kg/瓶=38/150', { unit: '瓶', hasVideo: true }),
          p('转化糖浆 月饼皮用', '糖语', 'old', 'moon-cake honey-pot', 'wheat', '5kg/桶=58/120', {
            unit: '桶',
            promotion: 'TIER_PRICE',
          }),
          p('枫香糖浆 松饼淋面', '蜜枝', 'bare', 'pancakes maple-leaf', 'peach', '1L/瓶=42/130', { unit: '瓶' }),
          p('麦芽糖浆', '糖语', 'old', 'jar sheaf-of-rice', 'sage', '1kg/罐=16.8/200', { unit: '罐' }),
          p('海盐焦糖酱 挤压瓶', '糖语', 'old', 'custard salt', 'cocoa', '1.2kg/瓶=39.9/170', {
            unit: '瓶',
            promotion: 'LIMITED_TIME',
          }),
        ],
      },
    },
  },
  奶油乳品: {
    icon: 'glass-of-milk',
    tone: 'sky',
    groups: {
      稀奶油: {
        动物奶油: [
          p(
            '35.1%稀奶油 稳定易打发',
            '雪岭牧场',
            'full',
            'soft-ice-cream glass-of-milk',
            'sky',
            '1L/盒=39.9/860, 1L×12/箱=455/66',
            { label: 'group', storage: 'cool', unit: '盒', months: 9 },
          ),
          p(
            '38%高脂稀奶油 裱花专用',
            '北纬牧歌',
            'broken',
            'cupcake glass-of-milk',
            'rose',
            '1L/盒=46.8/300, 1L×12/箱=538/30',
            { storage: 'cool', unit: '盒', months: 9 },
          ),
          p('混合奶油 清爽不腻', '雪岭牧场', 'broken', 'birthday-cake soft-ice-cream', 'mint', '1L/盒=26.8/410', {
            storage: 'cool',
            unit: '盒',
            promotion: 'LIMITED_TIME',
          }),
        ],
        植脂奶油: [
          p(
            '甜奶油 常温可储存',
            '云朵甜',
            'full',
            'soft-ice-cream strawberry',
            'peach',
            '907g/盒=15.8/540, 12盒/箱=178/44',
            { storage: 'frozen', unit: '盒' },
          ),
        ],
      },
      牛奶奶粉: {
        牛奶炼乳: [
          p('全脂纯牛奶 1L×12', '雪岭牧场', 'full', 'glass-of-milk cow-face', 'mint', '12盒/箱=98/240', {
            unit: '箱',
            promotion: 'TIER_PRICE',
          }),
          p('原味炼乳 挤压装', '云朵甜', 'full', 'bowl-with-spoon glass-of-milk', 'cream', '1kg/瓶=24.9/330', {
            unit: '瓶',
          }),
          p(
            '黑白淡奶 奶茶专用',
            '云朵甜',
            'broken',
            'bubble-tea glass-of-milk',
            'wheat',
            '400g/罐=9.6/600, 48罐/箱=438/22',
            { unit: '罐' },
          ),
        ],
        奶粉酸奶: [
          p(
            '全脂奶粉 烘焙增香',
            '雪岭牧场',
            'broken',
            'glass-of-milk bread',
            'honey',
            '1kg/袋=48/260, 25kg/袋=1080/18',
            { unit: '袋' },
          ),
          p('脱脂奶粉', '雪岭牧场', 'broken', 'glass-of-milk spoon', 'lilac', '1kg/袋=42/190', { unit: '袋' }),
          p('希腊式厚酸奶', '北纬牧歌', 'broken', 'bowl-with-spoon blueberries', 'berry', '1kg/桶=29.8/110', {
            storage: 'cool',
            unit: '桶',
            months: 1,
          }),
        ],
      },
    },
  },
  巧克力可可: {
    icon: 'chocolate-bar',
    tone: 'cocoa',
    groups: {
      纯脂巧克力: {
        黑巧克力: [
          p('54.5%黑巧克力', '可可里', 'full', 'chocolate-bar brown-circle', 'cocoa', '1kg/袋=92/280, 10kg/箱=868/16', {
            label: 'percent',
            unit: '袋',
            storage: 'cool',
            months: 18,
          }),
          p('70.5%黑巧克力币', '可可里', 'draft', 'chocolate-bar herb', 'sage', '1kg/袋=108/160', {
            unit: '袋',
            storage: 'cool',
            months: 18,
          }),
        ],
        牛奶白巧: [
          p('33.6%牛奶巧克力', '可可里', 'draft', 'chocolate-bar glass-of-milk', 'peach', '1kg/袋=96/210', {
            unit: '袋',
            storage: 'cool',
            promotion: 'LIMITED_TIME',
          }),
          p('28%白巧克力', '可可里', 'draft', 'glass-of-milk chocolate-bar', 'cream', '1kg/袋=94/190', {
            unit: '袋',
            storage: 'cool',
          }),
          p('草莓风味巧克力币', '可可里', 'draft', 'strawberry chocolate-bar', 'rose', '1kg/袋=88/120', {
            unit: '袋',
            storage: 'cool',
          }),
        ],
      },
      可可制品: {
        可可粉脂: [
          p(
            '碱化可可粉 深黑',
            '可可里',
            'full',
            'hot-beverage chocolate-bar',
            'honey',
            '500g/袋=36.8/370, 5kg/箱=338/28',
            { unit: '袋', hasVideo: true, promotion: 'TIER_PRICE' },
          ),
          p('天然可可粉 22~24%', '可可里', 'draft', 'cookie chocolate-bar', 'wheat', '1kg/袋=59/230', {
            label: 'badDocument',
            unit: '袋',
          }),
          p('可可脂 脱臭', '可可里', 'draft', 'butter chocolate-bar', 'lemon', '1kg/袋=148/70', {
            unit: '袋',
            storage: 'cool',
          }),
        ],
        巧克力酱豆: [
          p('耐烤巧克力豆', '可可里', 'draft', 'cookie brown-circle', 'lilac', '1kg/袋=45/420, 5kg/箱=215/50', {
            unit: '袋',
            promotion: 'LIMITED_TIME',
          }),
          p(
            '榛子巧克力酱 夹心淋面',
            '可可里',
            'draft',
            'chocolate-bar chestnut',
            'berry',
            '1kg/桶=62/150, 5kg/桶=288/20',
            { unit: '桶', hasVideo: true },
          ),
        ],
      },
    },
  },
  坚果籽仁: {
    icon: 'chestnut',
    tone: 'sage',
    groups: {
      坚果: {
        杏仁制品: [
          p(
            '烘焙巴旦木片 薄切',
            '果然农场',
            'full',
            'chestnut cookie',
            'honey',
            '500g/袋=34.9/310, 11.34kg/箱=698/15',
            { unit: '袋' },
          ),
          p('马卡龙杏仁粉 超细', '果然农场', 'draft', 'chestnut snowflake', 'lilac', '1kg/袋=78/260', {
            unit: '袋',
            promotion: 'LIMITED_TIME',
          }),
        ],
        核桃榛果: [
          p('新疆纸皮核桃仁 整块', '果然农场', 'full', 'chestnut fallen-leaf', 'wheat', '散装=28.5/400', {
            label: 'weighed',
            unit: '斤',
            min: 5,
            origin: '新疆维吾尔自治区 阿克苏地区 温宿县',
          }),
          p('烘烤榛子仁 去皮', '果然农场', 'draft', 'chestnut chocolate-bar', 'peach', '1kg/袋=98/110', { unit: '袋' }),
          p('开心果碎 翠绿无染', '果然农场', 'bare', 'peanuts herb', 'mint', '250g/袋=59/140, 1kg/袋=218/36', {
            unit: '袋',
          }),
          p('夏威夷果仁 半粒', '果然农场', 'bare', 'coconut chestnut', 'cream', '1kg/袋=128/90', { unit: '袋' }),
        ],
      },
      籽仁碎粒: {
        籽仁: [
          p('去壳葵花籽仁', '谷野', 'full', 'sunflower bowl-with-spoon', 'sage', '500g/袋=22.8/300', { unit: '袋' }),
          p('熟黑芝麻 磨粉装饰两用', '谷野', 'bare', 'rice-ball spoon', 'cocoa', '1kg/袋=27/180', {
            label: 'off',
            unit: '袋',
          }),
        ],
        碎粒: [
          p('椰蓉 细粒', '果然农场', 'bare', 'coconut snowflake', 'sky', '500g/袋=14.9/400', { unit: '袋' }),
          p('焦糖花生碎', '果然农场', 'draft', 'peanuts candy', 'lemon', '1kg/袋=32.8/240', {
            unit: '袋',
            promotion: 'TIER_PRICE',
          }),
        ],
      },
    },
  },
  果干果酱: {
    icon: 'strawberry',
    tone: 'berry',
    groups: {
      果干: {
        莓果干: [
          p('黑加仑葡萄干 免洗', '果然农场', 'full', 'grapes herb', 'lilac', '1kg/袋=29.8/330, 10kg/箱=278/28', {
            unit: '袋',
            origin: '新疆维吾尔自治区 吐鲁番市 高昌区',
          }),
          p('整粒蔓越莓干', '果然农场', 'bare', 'cherries blossom', 'rose', '500g/袋=23.9/280, 11.34kg/箱=498/14', {
            unit: '袋',
            promotion: 'LIMITED_TIME',
          }),
        ],
        热带果干: [p('芒果干丁 软糯型', '果然农场', 'bare', 'mango sun', 'honey', '1kg/袋=46/160', { unit: '袋' })],
      },
      果酱果馅: {
        果酱: [
          p(
            '果粒果酱 45%果肉 耐烤',
            '蜜枝',
            'full',
            'strawberry jar',
            'rose',
            '1kg·草莓=28.9/210, 1kg·蓝莓=31.9/0, 1kg·芒果=29.9/140, 5kg·草莓=128/42, 5kg·蓝莓=142/30',
            { label: 'multi', unit: '桶' },
          ),
          p('蓝莓夹心果馅', '蜜枝', 'bare', 'blueberries pie', 'berry', '1kg/袋=27.8/200', { unit: '袋' }),
          p('西西里柠檬凝乳', '蜜枝', 'bare', 'lemon custard', 'lemon', '1kg/桶=56/80', {
            unit: '桶',
            storage: 'cool',
          }),
        ],
        豆沙馅料: [
          p('低糖红豆沙 绵密顺滑', '谷野', 'old', 'beans moon-cake', 'peach', '1kg/袋=15.9/350, 5kg/袋=72/66', {
            unit: '袋',
            promotion: 'TIER_PRICE',
          }),
        ],
      },
      冷冻水果: {
        速冻莓果: [
          p('速冻树莓 单颗冻', '果然农场', 'full', 'cherries snowflake', 'berry', '1kg/袋=58/150', {
            label: 'frozen',
            unit: '袋',
            storage: 'frozen',
          }),
          p('速冻蓝莓 野生小果', '果然农场', 'bare', 'blueberries snowflake', 'sky', '1kg/袋=36.8/240', {
            unit: '袋',
            storage: 'frozen',
            promotion: 'LIMITED_TIME',
          }),
          p('速冻芒果丁', '果然农场', 'bare', 'mango snowflake', 'peach', '1kg/袋=24.8/260', {
            unit: '袋',
            storage: 'frozen',
          }),
        ],
      },
    },
  },
  模具包装: {
    icon: 'wrapped-gift',
    tone: 'mint',
    groups: {
      烘焙模具: {
        吐司盒: [
          p('450g不沾吐司盒 带盖', '匠烤', 'full', 'bread package', 'sage', '波纹金色=42/180, 平面黑色=39/150', {
            unit: '个',
          }),
          p('低糖吐司模 立方体', '匠烤', 'lone', 'bread ice', 'mint', '250g=35/90', { unit: '个' }),
        ],
        蛋糕模: [
          p('阳极活底戚风模', '匠烤', 'lone', 'shortcake package', 'sky', '6寸=26/240, 8寸=34/210, 10寸=48/60', {
            unit: '个',
          }),
          p('硅胶慕斯模 云朵六连', '匠烤', 'lone', 'cloud custard', 'rose', '六连=29.9/130', {
            unit: '个',
            promotion: 'LIMITED_TIME',
          }),
          p('费南雪金砖模 12连', '匠烤', 'lone', 'butter package', 'lemon', '12连=58/75', { unit: '个' }),
        ],
      },
      包装耗材: {
        蛋糕盒: [
          p('透明蛋糕盒 加高款', '匠烤', 'full', 'birthday-cake wrapped-gift', 'rose', '6寸 50套/箱=168/20', {
            label: 'step',
            unit: '箱',
            min: 5,
            step: 2,
          }),
          p(
            '手提西点盒 牛皮纸',
            '匠烤',
            'lone',
            'cupcake takeout-box',
            'wheat',
            '4粒装 100个/包=89/88, 6粒装 100个/包=112/64',
            { unit: '包', promotion: 'TIER_PRICE' },
          ),
        ],
        烘焙袋: [
          p('吐司包装袋 防雾自封', '匠烤', 'lone', 'bread shopping-bags', 'peach', '100个/包=19.8/500', { unit: '包' }),
        ],
      },
      烘焙工具: {
        裱花工具: [
          p('不锈钢裱花嘴 24件套', '匠烤', 'lone', 'cupcake toolbox', 'lilac', '24件套=46/140', { unit: '套' }),
        ],
        称量搅拌: [
          p('商用电子秤 0.1g 精度', '匠烤', 'lone', 'balance-scale egg', 'cocoa', '3kg量程=69/85, 10kg量程=99/40', {
            unit: '台',
          }),
        ],
      },
    },
  },
}

/** What stands below the category of services: group → services. */
export const services: Record<string, { icon: string; tone: Tone; items: ProductSeed[] }> = {
  门店运营: {
    icon: 'convenience-store',
    tone: 'peach',
    items: [
      p('新店开业陪跑 30天', '禾力服务', 'service', 'convenience-store sparkles', 'peach', '单店=2980/20', {
        unit: '次',
      }),
      p(
        '短视频团购代运营 月度',
        '禾力服务',
        'service',
        'video-camera shopping-bags',
        'lilac',
        '基础版=1680/30, 进阶版=2980/15',
        { unit: '月' },
      ),
    ],
  },
  烘焙课程: {
    icon: 'graduation-cap',
    tone: 'sky',
    items: [
      p('可颂起酥精修课 2天', '禾力学院', 'service', 'croissant graduation-cap', 'sky', '单人=1580/24', { unit: '人' }),
      p('慕斯蛋糕线上课 12讲', '禾力学院', 'service', 'shortcake laptop', 'rose', '永久回放=399/500', { unit: '份' }),
    ],
  },
  品牌设计: {
    icon: 'artist-palette',
    tone: 'mint',
    items: [
      p('烘焙品牌全案设计', '禾力设计', 'service', 'artist-palette cupcake', 'mint', '标准版=6800/10', { unit: '套' }),
      p('包装定制打样', '禾力设计', 'service', 'wrapped-gift artist-palette', 'lemon', '3款打样=580/40', {
        unit: '次',
      }),
    ],
  },
  设备维保: {
    icon: 'wrench',
    tone: 'sage',
    items: [
      p('商用烤箱上门维保', '禾力服务', 'service', 'wrench fire', 'honey', '单次=260/60, 年度4次=880/30', {
        unit: '次',
      }),
      p('打蛋机清洁保养', '禾力服务', 'service', 'gear sparkles', 'cream', '单次=180/60', { unit: '次' }),
    ],
  },
}

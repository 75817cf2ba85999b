/**
 * Lists job adverts for the sandbox, written as compact rows that line() expands into full
 * records. Rows share the company's introduction and leave out the job and salary types unless
 * they differ from the plain case. The last four rows carry a state, which marks them as the demo
 * buyer's own; their order in the list is their age.
 */
interface JobSeed {
  jobTitle: string
  /**
   * Never above salaryMax in the rows below. The scale depends on salaryType: 6500 where it is
   * left out, 160 with type 2, 22 with type 3 and 1 with type 4, which is piece work.
   */
  salaryMin: number
  salaryMax: number
  workAddress: string
  jobDescription: string
  companyName: string
  companyIntro: string
  jobType?: number
  salaryType?: number
  /** of the demo buyer's own jobs: reviewed how, and on show */
  state?: readonly [auditStatus: number, publishStatus: number]
}

/**
 * Kept as an object so that a row can pass it as it is or spread it next to a state.
 */
const daily = { jobType: 2, salaryType: 2 }

/**
 * The extras are spread last, so they win over the shared introduction and the positional values.
 * What a row leaves out stays absent and is not set to 0.
 */
const line = (
  jobTitle: string,
  [salaryMin, salaryMax]: [number, number],
  workAddress: string,
  companyName: string,
  jobDescription: string,
  more: Partial<JobSeed> = {},
): JobSeed => ({
  jobTitle,
  salaryMin,
  salaryMax,
  workAddress,
  companyName,
  jobDescription,
  companyIntro: '社区烘焙品牌，现做现卖',
  ...more,
})

/** Jobs in bakeries, newest first. */
export const jobs: JobSeed[] = [
  line('烘焙裱花师傅', [6500, 9000], '杭州市西湖区文三路', '麦香手作', '负责蛋糕抹面、裱花和样品制作，两年以上经验。'),
  line('面包房学徒', [4000, 5000], '杭州市拱墅区莫干山路', '晨光面包房', '跟师傅学习打面、整形、烘烤，包住。', {
    jobType: 4,
  }),
  line('周末兼职店员', [160, 200], '上海市徐汇区漕溪北路', '可颂研究所', '收银、打包、补货，适合学生。', daily),
  line('酥皮师傅', [9000, 13000], '上海市静安区南京西路', '可颂研究所', '熟悉开酥机和发酵控制，能带徒弟。'),
  line('出货司机', [6000, 7500], '杭州市余杭区良渚街道', '禾田中央工厂', '早四点出车，冷链配送，熟悉路线。'),
  line('蛋糕店店长', [8000, 12000], '杭州市上城区湖滨路', '甜日子', '负责排班、订货和客诉，有连锁经验优先。'),
  line('中秋临时包装工', [22, 26], '杭州市余杭区良渚街道', '禾田中央工厂', '月饼装盒封口，九月上岗。', {
    jobType: 3,
    salaryType: 3,
  }),
  line('咖啡师', [5500, 7500], '上海市黄浦区淮海中路', '二楼咖啡', '出品稳定，会拉花。'),
  line('饼干手工计件', [1, 3], '杭州市滨江区长河路', '小麦圈', '糖霜饼干绘制，按件结算。', {
    jobType: 2,
    salaryType: 4,
  }),
  line('研发实习生', [3000, 4000], '上海市闵行区虹梅路', '麦田物语', '配合新品试做和记录。', { jobType: 5 }),
  line('西点师', [7000, 10000], '杭州市西湖区龙井路', '山野甜品', '慕斯、挞派为主。'),
  line('裱花助理', [5000, 6000], '杭州市西湖区文三路', '张小禾烘焙', '协助裱花，干净细心。', { state: [1, 1] }),
  line('夜班面包师', [8000, 9500], '杭州市西湖区文三路', '张小禾烘焙', '凌晨两点到十点。', { state: [1, 0] }),
  line('收银员', [4500, 5500], '杭州市西湖区文三路', '张小禾烘焙', '会使用收银系统。', { state: [0, 0] }),
  line('门店兼职', [100, 900], '杭州市西湖区文三路', '张小禾烘焙', '时间灵活。', { ...daily, state: [2, 0] }),
]

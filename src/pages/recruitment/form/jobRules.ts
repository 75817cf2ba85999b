/*
 * Turns a job between the record the server gives, the strings the fields hold and the body that
 * is sent, and checks and tidies what is typed. A record enters through `toJobInput`; while the
 * buyer types, `keepAmount` and `keepCount` clean the text, `partSalary` splits a range,
 * `findProblem` looks for the first fault, and `toJobForm` builds the body. That body must be
 * built only for sending once `findProblem` finds nothing, since the conversion itself checks
 * nothing. The functions share no state, though `partSalary` changes the input it is given.
 */
import { isMobilePhone, toPlainNumber } from '@/base/validation'
import type { RecruitmentJob, RecruitmentJobForm, RecruitmentJobType, RecruitmentSalaryType } from '../jobs'

/** As the fields show it. */
export interface JobInput {
  jobTitle: string
  jobType: RecruitmentJobType
  /**
   * A string, because half-typed amounts such as "12." or "8000-" must stay visible and have no
   * number of their own.
   */
  salaryMin: string
  salaryMax: string
  salaryType: RecruitmentSalaryType
  workAddress: string
  hireCount: string
  jobDescription: string
  companyName: string
  companyIntro: string
  contactName: string
  contactPhone: string
  autoPublish: boolean
}

export const emptyJob: Readonly<JobInput> = {
  jobTitle: '',
  jobType: 1,
  salaryMin: '',
  salaryMax: '',
  salaryType: 1,
  workAddress: '',
  hireCount: '1',
  jobDescription: '',
  companyName: '',
  companyIntro: '',
  contactName: '',
  contactPhone: '',
  autoPublish: true,
}

/**
 * Missing values get the defaults of an empty job: type 1, count "1", empty pay. Only an explicit
 * 0 turns `autoPublish` off; null counts as on.
 */
export function toJobInput(job: RecruitmentJob): JobInput {
  const { jobTitle, workAddress, jobDescription, companyName, companyIntro, contactName, contactPhone } = job
  return {
    jobTitle,
    workAddress,
    jobDescription,
    companyName,
    companyIntro,
    contactName,
    contactPhone,
    jobType: job.jobType ?? 1,
    salaryType: job.salaryType ?? 1,
    salaryMin: job.salaryMin === null ? '' : String(job.salaryMin),
    salaryMax: job.salaryMax === null ? '' : String(job.salaryMax),
    hireCount: job.hireCount === null ? '1' : String(job.hireCount),
    autoPublish: job.autoPublish !== 0,
  }
}

/**
 * An empty amount turns into 0 and a range into NaN. Spreading an empty `companyIntro` adds no
 * key, so a job without one compares equal to a body that left it out. `holdsJob` compares JSON
 * text, so both sides must come from this function with the same key order.
 */
export function toJobForm(input: JobInput): RecruitmentJobForm {
  const companyIntro = input.companyIntro.trim()
  return {
    jobTitle: input.jobTitle.trim(),
    jobType: input.jobType,
    salaryMin: Number(input.salaryMin),
    salaryMax: Number(input.salaryMax),
    salaryType: input.salaryType,
    workAddress: input.workAddress.trim(),
    hireCount: Number(input.hireCount),
    jobDescription: input.jobDescription.trim(),
    companyName: input.companyName.trim(),
    ...(companyIntro && { companyIntro }),
    contactName: input.contactName.trim(),
    contactPhone: input.contactPhone.trim(),
    autoPublish: input.autoPublish ? 1 : 0,
  }
}

/** Whether the server keeps the job as it was sent. */
export const holdsJob = (job: RecruitmentJob, sent: RecruitmentJobForm): boolean =>
  JSON.stringify(toJobForm(toJobInput(job))) === JSON.stringify(sent)

/**
 * No sign, no bare point, at most two decimals: "12" and "12.34" pass, "12.", ".5" and
 * "8000-10000" don't.
 */
export const SALARY_AMOUNT_PATTERN = /^\d+(\.\d{1,2})?$/
const HIGHEST_SALARY = 999_999

type Field = keyof JobInput
type Rule = (input: JobInput) => string | false

/**
 * A rule returns its message, or false when all is well. An optional text may be empty but still
 * has its limit.
 */
const text = (field: Field, name: string, longest: number, isRequired = true): [Field, Rule] => [
  field,
  (input) => {
    // `String` is needed because the type of `field` also admits the boolean and the numeric
    // fields.
    const { length } = String(input[field]).trim()
    if (!length && isRequired) return `请输入${name}`
    return length > longest && `${name}不能超过 ${longest} 个字`
  },
]
/**
 * The pattern is tested before the size, so `Number` only ever sees a plain amount here and the
 * comparison can't meet NaN.
 */
const amount = (field: 'salaryMin' | 'salaryMax', name: string): [Field, Rule] => [
  field,
  (input) => {
    const typed = input[field].trim()
    if (!typed) return `请输入${name}`
    if (!SALARY_AMOUNT_PATTERN.test(typed)) return `${name}最多保留两位小数`
    return Number(typed) > HIGHEST_SALARY && `${name}不能超过${HIGHEST_SALARY}元`
  },
]

/** In the order in which the buyer is told. */
const rules: [Field, Rule][] = [
  text('jobTitle', '职位名称', 15),
  amount('salaryMin', '最低薪资'),
  amount('salaryMax', '最高薪资'),
  ['salaryMax', ({ salaryMin, salaryMax }) => Number(salaryMax) < Number(salaryMin) && '最高薪资不能低于最低薪资'],
  [
    'hireCount',
    ({ hireCount }) => {
      if (!hireCount.trim()) return '请输入招聘人数'
      // One or two digits, the first not 0: "1" and "99" pass, "0", "05", "100" and "3-5" don't.
      return !/^[1-9]\d?$/.test(hireCount.trim()) && '招聘人数必须为 1~99 的整数'
    },
  ],
  text('workAddress', '工作地点', 30),
  text('jobDescription', '岗位说明', 1000),
  text('companyName', '公司名称', 30),
  text('companyIntro', '公司简介', 500, false),
  text('contactName', '联系人', 15),
  [
    'contactPhone',
    ({ contactPhone }) => {
      if (!contactPhone.trim()) return '请输入联系电话'
      return !isMobilePhone(contactPhone.trim()) && '请输入正确的手机号'
    },
  ],
]

/** The first thing that is wrong, and where. */
export function findProblem(input: JobInput): { field: Field; message: string } | undefined {
  // Stops at the first message, so a later rule may rely on the earlier ones: the salaries are
  // compared only after both have passed as amounts.
  for (const [field, rule] of rules) {
    const message = rule(input)
    if (message) return { field, message }
  }
  return undefined
}

/** Digits and points, and a "-" between two numbers, whatever was typed there: without it they would become one. */
const numbersIn = (typed: string): string =>
  toPlainNumber(typed)
    .replace(/[-~–—至到]+/g, '-')
    .replace(/[^\d.-]/g, '')

/**
 * Tidies one side of a range. An empty text stays empty, but ".5" gains its 0. The limit of nine
 * characters counts the point too.
 */
function readable(amount: string): string {
  const [yuan = '', ...rest] = amount.split('.')
  return (rest.length ? `${yuan || '0'}.${rest.join('').slice(0, 2)}` : yuan).slice(0, 9)
}

/** An amount while it is typed: ".5" is 0.5, "1.2.3" is 1.23. "8000-10000" stands until the field is left. */
export const keepAmount = (typed: string): string =>
  numbersIn(typed).replace(/^-/, '').split('-', 2).map(readable).join('-')

/** "8000-10000" in one of the two fields says both. */
export function partSalary(input: JobInput, field: 'salaryMin' | 'salaryMax'): void {
  // "8000-10000" typed into either field fills both. "8000-" has nothing after the sign, so only
  // the field itself is set, to "8000". Until this has run, `SALARY_AMOUNT_PATTERN` refuses the
  // range.
  const [least = '', most] = input[field].split('-')
  if (most) Object.assign(input, { salaryMin: least, salaryMax: most })
  else input[field] = least
}

/** How many are wanted, at most 99: a count begins with no 0. What is no count, "10-20" say, stays in sight, and is refused. */
export function keepCount(typed: string): string {
  // "05" becomes "5" and "0" becomes empty, which is then reported as missing.
  const count = numbersIn(typed).replace(/^[-.0]+/, '')
  // Only pure digits are cut to two. Cutting "10-20" the same way would leave "10", a count nobody
  // typed.
  return count.slice(0, /^\d*$/.test(count) ? 2 : 9)
}

interface Job {
  time: number
  run: () => void
}

let ahead = 0
let jobs: Job[] = []
let timer: NodeJS.Timeout | undefined

/** The sandbox's only source of time, so that `clock.advance` can play a day in a moment. */
export const clock = {
  now: (): number => Date.now() + ahead,

  /** Hears of each job: it may change the records. */
  beforeJob: (): void => {},

  /** Runs the job when the clock reaches the time; the answer cancels it. */
  at(time: number, run: () => void): () => void {
    const job = { time, run }
    jobs.push(job)
    jobs.sort((a, b) => a.time - b.time)
    wait()
    return () => {
      jobs = jobs.filter((other) => other !== job)
    }
  },

  /** Moves the clock forward; what falls due meanwhile runs at its own time, in order. */
  advance(ms: number): void {
    const target = clock.now() + ms
    for (let job = jobs[0]; job && job.time <= target; job = jobs[0]) {
      ahead = Math.max(ahead, job.time - Date.now())
      jobs.shift()
      clock.beforeJob()
      job.run()
    }
    ahead = Math.max(ahead, target - Date.now())
    wait()
  },

  /** Back to the machine's time, without jobs. */
  reset(): void {
    ahead = 0
    jobs = []
    clearTimeout(timer)
  },
}

function wait() {
  clearTimeout(timer)
  const next = jobs[0]
  if (!next) return
  const ms = Math.min(Math.max(next.time - clock.now(), 0), 2 ** 31 - 1) // the longest that a timer can wait
  timer = setTimeout(() => {
    try {
      clock.advance(0)
    } catch (error) {
      console.error('[sandbox] a timed job failed:', error)
      wait()
    }
  }, ms)
  timer.unref()
}

export const SECOND = 1000
export const MINUTE = 60 * SECOND
export const HOUR = 60 * MINUTE
export const DAY = 24 * HOUR

/** `YYYY-MM-DD HH:mm:ss` in the machine's local time, as the platform writes every moment. */
export function time(ms = clock.now()): string {
  const d = new Date(ms)
  const two = (n: number) => String(n).padStart(2, '0')
  return `${d.getFullYear()}-${two(d.getMonth() + 1)}-${two(d.getDate())} ${two(d.getHours())}:${two(d.getMinutes())}:${two(d.getSeconds())}`
}

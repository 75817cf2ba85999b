/*
 * Defines the controls that steer the sandbox as a whole: starting over, looking into a family's
 * state, making calls fail or lag, and moving the clock. Each one acts on state shared with other
 * modules, so its effect lasts until it is changed or reset.
 */
import { carelessness } from './carelessness'
import { clock } from './clock'
import { failures } from './failures'
import { seedAll } from './families'
import { defineFamily, Refusal, type Db } from './kit'
import { endLag, lag } from './lag'

/** What the sandbox itself can be told, whatever families there are. */
export const platformControls = defineFamily({
  name: 'sandbox',
  controls: {
    reset() {
      failures.clear()
      carelessness.isOn = false
      endLag()
      seedAll()
    },
    names: (_, db) => db.names,
    'state { family }'(args, db) {
      // The name is free text and the cast checks nothing, so the test below has to catch unknown
      // families.
      const slice = db[args.text('family') as keyof Db]
      if (!slice) throw new Refusal(`no family "${args.text('family')}" with a state`)
      return slice
    },
    'net.fail { match, as, times?, text?, ms? }'(args) {
      // Without times the failure repeats until it is cleared, because the count is Infinity.
      failures.add({
        match: args.text('match'),
        as: args.text('as', 'drop'),
        times: args.number('times', Infinity),
        text: args.text('text', '系统繁忙，请稍后再试'),
        ms: args.number('ms', 3000),
      })
    },
    'net.clear': () => failures.clear(),
    'net.careless { on }': (args) => void (carelessness.isOn = args.flag('on')),
    'lag.set { ms?, money?, order? }'(args) {
      // Ends the present lag before new numbers are written into the shared object.
      endLag()
      Object.assign(lag, { ms: args.number('ms'), money: args.number('money'), order: args.number('order') })
    },
    'clock.advance { ms }': (args) => clock.advance(args.number('ms')),
  },
})

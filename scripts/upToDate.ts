import { requestConfig } from '../src/base/request/requestConfig'

// The answers of a unit test are never behind; `base/request/behind.test.ts` plays a server whose answers are.
requestConfig.mostBehind = 0

import { controls } from './families'

export const controlsPage = () => `<!doctype html><title>Sandbox</title><pre>${[...controls.keys()].join('\n')}</pre>`

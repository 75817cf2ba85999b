/*
 * Registers three kinds of video under their names. Two share the player and differ in their
 * variant, while content has a module of its own. The player is made on the first update, since
 * only then is its host known.
 */
import { registerRenderModule, type RenderEnv, type RenderModule, type RenderOwner } from '@/host/render'
import type { RenderVideoOptions, VideoCommand } from '../protocol'
import { createContentModule } from './content'
import { createPlayer, type PlayerVariant } from './player'

function createPlayerModule(env: RenderEnv, variant: PlayerVariant): RenderModule {
  let player: ReturnType<typeof createPlayer> | undefined
  let lastCommand = 0
  return {
    updateVideo(options: RenderVideoOptions, _before: unknown, owner: RenderOwner, host: HTMLElement) {
      player ??= createPlayer(env, variant, host)
      player.update(options, owner)
    },
    executeCommand(command: VideoCommand | undefined) {
      // The same command may be handed over again with later calls; its id makes it run once. As
      // lastCommand starts at 0, ids have to start above that.
      if (!command || command.id === lastCommand) return
      lastCommand = command.id
      player?.execute(command)
    },
    destroyed: () => player?.destroy(),
  }
}

registerRenderModule('reference', (env) => createPlayerModule(env, { showsFirstFrame: false, controlsBottom: 57 }))
registerRenderModule('decoration', (env) => createPlayerModule(env, { showsFirstFrame: true, controlsBottom: 8 }))
registerRenderModule('content', createContentModule)

import type { Plugin } from 'vite'

/**
 * Makes an entry of the build a script of its own, where the page says `<!-- script: name -->`: those that stand in the page as
 * scripts are all joined to the program. It runs as soon as it is there; the program waits until the whole page has been read, and
 * then keeps the phone busy.
 */
export function earlyScript(entry: string): Plugin {
  return {
    name: 'early-script',
    transformIndexHtml: {
      order: 'post',
      handler(markup, { bundle }) {
        const script = Object.values(bundle ?? {}).find(
          (file) => file.type === 'chunk' && file.name === entry,
        )
        if (!script) return markup
        return markup.replace(
          `<!-- script: ${entry} -->`,
          `<script type="module" async crossorigin src="./${script.fileName}"></script>`,
        )
      },
    },
  }
}

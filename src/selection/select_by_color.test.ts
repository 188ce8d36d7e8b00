/*
 * Runs the command that selects by colour on a model of four panels and compares the numbers of
 * those selected. Each case changes the opened model first; the colour, a tolerance of 0 and the
 * choice about hidden objects then reach the command through the fields of the page.
 */
import { expect, test } from 'vitest'
import { openEditedModel, polysurface } from '../../tests/support/edited_model.ts'

const [red, blue] = ['#ff0000', '#0000ff']

/** The numbers of the panels that are selected by a colour, of four that are red but for what a case changes about them. */
function selectColor(
  color: string,
  change: (opened: ReturnType<typeof openEditedModel>, panels: ReturnType<typeof polysurface>[]) => unknown,
  { includeHidden = false } = {},
) {
  // Made anew for each call, so that no case sees the changes of another.
  const panels = [0, 1, 2, 3].map(() => polysurface(1, { tavikObjectColorOverride: red }))
  const opened = openEditedModel(...panels)
  const { app, selectedRoots } = opened
  change(opened, panels)
  app.ui.selectByColorValue.value = color
  app.ui.selectByColorTolerance.value = '0'
  app.ui.selectByColorIncludeHidden.checked = includeHidden
  app.selection.selectByColor({ preventDefault() {} } as Event)
  // A selected root that is none of the panels gives -1 and so fails the case.
  return selectedRoots().map((root) => panels.indexOf(root as never))
}

test.each<[string, string, Parameters<typeof selectColor>[1], object, number[]]>([
  ['all that show it', red, () => {}, {}, [0, 1, 2, 3]],
  [
    'none that are locked',
    red,
    ({ app }, [, second]) => app.opened.setLockOverride(second!, true),
    {},
    [0, 2, 3],
  ],
  [
    'none that are hidden',
    red,
    ({ app }, [, , third]) => {
      app.opened.setHidden(third!, true)
      app.display.runVisibilityPass()
    },
    {},
    [0, 1, 3],
  ],
  [
    'hidden ones on request, but none that are deleted',
    red,
    ({ app }, [first, , third]) => {
      // Both panels are red: the option brings back the hidden one, number 2, but not the removed
      // one, number 0.
      app.opened.setHidden(third!, true)
      app.opened.markSessionRemoved([first!])
      app.display.runVisibilityPass()
    },
    { includeHidden: true },
    [1, 2, 3],
  ],
  [
    'those on a layer that was given it',
    blue,
    ({ app }, [, , , last]) => {
      // Its own red has to go before the layer's blue can show; the other three keep theirs.
      delete last!.userData['tavikObjectColorOverride']
      app.session.opened.layerSessionColors.set(0, blue)
    },
    {},
    [3],
  ],
])('a colour selects %s', (_, color, change, options, expected) => {
  expect(selectColor(color, change, options)).toEqual(expected)
})

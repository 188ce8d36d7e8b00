/*
 * Draws grid lines and axes through the world's origin as three plane groups under one shared
 * parent group. createWorldGridGroup puts that parent into the scene, and rebuildWorldGrid fills
 * it, making new lines when unit, style or density differ from those of the last build. Visibility
 * has two levels: the parent follows the setting and whether a model is open, while its children
 * follow the view. createGridLine keeps no state and is handed out with the rest for other line
 * grids.
 */
import {
  BufferAttribute,
  BufferGeometry,
  type ColorRepresentation,
  Group,
  LineBasicMaterial,
  LineSegments,
} from 'three'
import type { Point3 } from '../base/geometry/points.ts'
import { dataOf, type WorldGridPlane } from '../base/model/object_data.ts'
import { axisColors } from '../base/view/colors.ts'
import {
  normalizeWorldGridDensity,
  normalizeWorldGridStyle,
  type WorldGridStyle,
} from '../base/view/settings_record.ts'
import { installBehindEverything } from '../base/view/shader_patches.ts'
import { setPressed } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { worldGridAxes, worldGridLines, worldGridPlaneOf, worldGridText } from './core/world_grid_lines.ts'
import type { DisplayServices } from './services.ts'

interface GridLine {
  readonly color: string
  readonly opacity: number
}

const styles: Readonly<Record<WorldGridStyle, { minor: GridLine; major: GridLine; axisOpacity: number }>> = {
  rhino: {
    minor: { color: '#ffffff', opacity: 0.12 },
    major: { color: '#f5f7fa', opacity: 0.34 },
    axisOpacity: 0.92,
  },
  subtle: {
    minor: { color: '#ffffff', opacity: 0.07 },
    major: { color: '#f2f4f7', opacity: 0.22 },
    axisOpacity: 0.72,
  },
  contrast: {
    minor: { color: '#ffffff', opacity: 0.22 },
    major: { color: '#ffffff', opacity: 0.54 },
    axisOpacity: 1,
  },
}

const planes: readonly WorldGridPlane[] = ['xy', 'xz', 'yz']
/** Before see-through surfaces, which are tinted by what lies behind them. */
const gridRenderOrder = -100

/** Four by four metres around the world's origin, to judge sizes by. Each view shows the plane that it looks at. */
export function createWorldGrid({ ui, session, display, shell, opened }: App) {
  const grid = session.display.worldGridGroup
  const settings = () => session.shell.displaySettings
  /** What the lines were made for. */
  let madeFor = ''

  function createWorldGridGroup() {
    grid.name = '世界原点格线'
    grid.renderOrder = gridRenderOrder
    session.shell.scene.add(grid)
  }

  /** Runs after every change to the model. Lines that still fit stay: with the last of them their compiled program would go. */
  function rebuildWorldGrid() {
    const { worldGridStyle, worldGridDensity } = settings()
    // The key holds the settings as stored, before they are normalized. It is never empty, so the
    // first call always makes lines. Going from 1 to 1000 millimetres per unit changes its first
    // part and forces new ones.
    const wanted = `${opened.millimetersPerModelUnit()} ${worldGridStyle} ${worldGridDensity}`
    if (wanted !== madeFor) makeLines()
    madeFor = wanted
    grid.visible = session.opened.currentModel !== null && settings().worldGridEnabled
    // Must come after makeLines, because new groups start out visible and all three planes would
    // show at once.
    showWorldGridPlaneForView()
    syncWorldGridControls()
    display.overlayChanged()
  }

  function makeLines() {
    // Loops over a copy, since removeFromParent takes entries out of grid.children and the loop
    // would skip planes. Geometry and material are disposed by hand because removal from the scene
    // doesn't free their memory on the graphics card.
    for (const plane of [...grid.children]) {
      for (const lines of plane.children as LineSegments<BufferGeometry, LineBasicMaterial>[]) {
        lines.geometry.dispose()
        lines.material.dispose()
      }
      plane.removeFromParent()
    }
    grid.add(...planes.map(makePlane))
  }

  // Makes one plane's group: minor lines, major lines, then an axis line from the origin to each
  // end. An unknown unit counts as one millimetre.
  function makePlane(plane: WorldGridPlane): Group {
    const unit = opened.millimetersPerModelUnit() ?? 1
    const style = styles[normalizeWorldGridStyle(settings().worldGridStyle)]
    const lines = worldGridLines(plane, normalizeWorldGridDensity(settings().worldGridDensity), unit)
    const group = new Group()
    group.name = `世界${plane.toUpperCase()}格线`
    // The mark by which showWorldGridPlaneForView finds the group again.
    dataOf(group).worldGridPlane = plane
    for (const kind of ['minor', 'major'] as const) {
      group.add(createGridLine(lines[kind], style[kind].color, style[kind].opacity))
    }
    for (const { axis, end } of worldGridAxes(plane, unit)) {
      group.add(createGridLine([[0, 0, 0], end], axisColors[axis], style.axisOpacity))
    }
    // Each line object has a material of its own, so the patch has to reach them one by one.
    for (const { material } of group.children as LineSegments<BufferGeometry, LineBasicMaterial>[])
      installBehindEverything(material)
    return group
  }

  // Passes the choice on as a setting and leaves the group alone. The toast appears unless the
  // caller passes announce: false.
  const setWorldGridEnabled: DisplayServices['setWorldGridEnabled'] = (enabled, { announce = true } = {}) => {
    display.changeSettings({ worldGridEnabled: enabled })
    if (announce) shell.showToast(enabled ? '已显示当前构造平面的世界原点格线' : '已隐藏世界原点格线')
  }

  // Touches the children only, so a change of view doesn't bring back a grid that is switched off.
  function showWorldGridPlaneForView(view = session.views.singleViewPreset) {
    const shown = worldGridPlaneOf(view)
    for (const plane of grid.children) plane.visible = dataOf(plane).worldGridPlane === shown
  }

  function syncWorldGridControls() {
    const { worldGridEnabled, worldGridDensity } = settings()
    ui.worldGridEnabled.checked = worldGridEnabled
    ui.worldGridSpacingValue.textContent = worldGridText(normalizeWorldGridDensity(worldGridDensity))
    setPressed(ui.worldGridToggleButton, worldGridEnabled)
  }

  return {
    createWorldGridGroup,
    rebuildWorldGrid,
    setWorldGridEnabled,
    showWorldGridPlaneForView,
    syncWorldGridControls,
    createGridLine,
  } satisfies Module
}

function createGridLine(
  points: readonly Point3[],
  color: ColorRepresentation,
  opacity: number,
): LineSegments {
  // Three numbers a point, and each two points make a separate segment: four points give 12
  // numbers and two lines.
  const positions = new BufferAttribute(new Float32Array(points.flat()), 3)
  const geometry = new BufferGeometry().setAttribute('position', positions)
  const material = new LineBasicMaterial({ color, opacity, transparent: true, depthWrite: false })
  const lines = new LineSegments(geometry, material)
  // Set on the lines themselves, since three.js doesn't pass a parent's renderOrder down to them
  // through the plane's own group.
  lines.renderOrder = gridRenderOrder
  lines.frustumCulled = false
  return lines
}

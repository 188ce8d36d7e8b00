import type { Object3D } from 'three'
import type { App, Module } from './app.ts'

/** What the views have to know of the transform gizmo. */
export function createShownGizmo({ session }: App) {
  const state = session.display

  function addGizmo(pivot: Object3D, handles: Object3D) {
    state.gizmoPivot = pivot
    state.gizmoHandles.push(handles)
    session.shell.scene.add(pivot, handles)
  }

  function setGizmoDragged(isDragged: boolean) {
    state.gizmoIsDragged = isDragged
  }

  return { addGizmo, setGizmoDragged } satisfies Module
}

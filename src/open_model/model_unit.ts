/*
 * Tells how many millimeters one unit of the open model measures, reading the current model's
 * settings at each call, so nothing needs resetting when another model opens.
 */
import { millimetersPerUnitCode } from '../base/geometry/units.ts'
import { tablesOf } from '../base/model/model_tables.ts'
import type { App, Module } from './app.ts'

export const createModelUnit = ({ session }: App) =>
  ({
    millimetersPerModelUnit(): number | null {
      const { settings } = tablesOf(session.opened.currentModel)
      return millimetersPerUnitCode(settings?.modelUnitSystem?.value)
    },
  }) satisfies Module

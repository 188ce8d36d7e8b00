/** Asked before the oldest of a full list go. `most` and `oldest` with their counting word. */
export const roomQuestion = (things: string, most: string, oldest: string) => ({
  title: `${things}已满`,
  hint: `每个模型最多保留 ${most}`,
  text: `继续保存会删除最早的${oldest}，不能恢复。\n\n想保留请先点“取消”，再删除不需要的${things}。`,
  confirmLabel: '删除并保存',
  cancelName: `取消保存${things}`,
  // Who saves something does not expect to delete.
  comesUnasked: true as const,
})

/**
 * Stores at once while there is room; else only when the user lets the oldest go. Another window may save something while the question
 * is open: when others would go by then, these are asked about as well. False when the user keeps them.
 */
export async function storeWithRoom<Plan extends { readonly leavingIds: readonly string[] }, Outcome>(
  planNow: () => Plan,
  ask: (plan: Plan) => Promise<boolean>,
  store: (plan: Plan) => Outcome,
): Promise<Outcome | false> {
  for (let agreedIds: readonly string[] = []; ; ) {
    const plan = planNow()
    if (plan.leavingIds.every((id) => agreedIds.includes(id))) return store(plan)
    if (!(await ask(plan))) return false
    agreedIds = plan.leavingIds
  }
}

/** Tells the model what still works in Plan mode, of the tools that it was offered. */
export function planRefusal(offers: (toolName: string) => boolean = () => true): string {
  const works = ["Reading", "searching"];
  if (offers("WebSearch") || offers("WebFetch")) works.push("the web tools");
  if (offers("Agent")) works.push("sub-agents");
  const list = `${works.slice(0, -1).join(", ")} and ${works.at(-1)}`;
  const next = offers("ExitPlanMode")
    ? "present your plan with ExitPlanMode to start making changes"
    : "describe the changes you would make instead of making them";
  return `Plan mode is on, so this can't run yet. ${list} still work; ${next}.`;
}

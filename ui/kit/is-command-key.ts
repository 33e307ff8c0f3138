/** Keys with modifiers, and those typed into a field, are no commands to what lies around it. */
export const isCommandKey = (event: {
  readonly metaKey: boolean;
  readonly ctrlKey: boolean;
  readonly altKey: boolean;
  readonly target: EventTarget;
}) =>
  !event.metaKey &&
  !event.ctrlKey &&
  !event.altKey &&
  !(event.target instanceof Element && event.target.closest("input, textarea, [contenteditable]"));

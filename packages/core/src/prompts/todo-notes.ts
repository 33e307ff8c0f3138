import type { Todo } from "@velmora/protocol/domain";
import { escapeTags } from "@velmora/protocol/tags";
import { renderNote, type TemplateOverrides } from "./template.ts";

const MARKS = { completed: "[x]", in_progress: "[~]", pending: "[ ]" } as const;

export const openTodos = (todos: readonly Todo[]): Todo[] =>
  todos.filter(({ status }) => status !== "completed");

/** Names what is left to do to a model that ended its turn too early; null when nothing is. */
export function todosOpen(todos: readonly Todo[], overrides: TemplateOverrides): string | null {
  const open = openTodos(todos);
  if (open.length === 0) return null;
  return renderNote("notes/todos-open", { todos: todoLines(open) }, overrides);
}

/** Reminds a model of a list that hasn't changed for long; null when nothing in it is open. */
export function todoNudge(todos: readonly Todo[], overrides: TemplateOverrides): string | null {
  if (openTodos(todos).length === 0) return null;
  return renderNote("notes/todo-nudge", { todos: todoLines(todos) }, overrides);
}

const todoLines = (todos: readonly Todo[]) =>
  todos.map(({ status, content }) => `- ${MARKS[status]} ${escapeTags(content)}`).join("\n");

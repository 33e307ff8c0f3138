import type { JsonObject } from "./json.ts";

/** What the app asks a model for. Everything but "chat" is asked beside a conversation. */
export type RequestKind =
  "chat" | "title" | "suggestion" | "review" | "navigator" | "goal" | "summary" | "memory" | "page";

/** What every wire format tells of a request, for the rules of a script. */
export interface Asked {
  model: string;
  system: string;
  last: string;
  tools: string[];
  images: boolean;
}

export interface ModelRequest extends Asked {
  route: string;
  /** False for lists, health checks and whatever else no model answers. */
  forModel: boolean;
  kind: RequestKind;
  characters: number;
  body: JsonObject;
}

export function kindOf({ system, last }: Asked): RequestKind {
  if (last.startsWith("First message:")) return "title";
  if (last.startsWith("The person's messages so far")) return "suggestion";
  if (last.includes("<pending_action")) return "review";
  if (last.startsWith("<request>")) return "navigator";
  if (last.startsWith("<memory>")) return "memory";
  if (last.startsWith("<page")) return "page";
  if (last.includes("<partial-summaries>")) return "summary";
  if (!last.includes("<transcript>")) return "chat";
  return /<(goal|request)>/.test(system) ? "goal" : "summary";
}

import type { Page, Tab } from "./extension-answers.ts";

interface Chat {
  /** When the chat last used each tab; 0 for one that it hasn't used yet. */
  readonly tabs: Map<number, number>;
  /** The person's own tabs among them. */
  shared: ReadonlySet<number>;
  /** The names of each tab's elements by their references, as they were last read. */
  readonly names: Map<number, ReadonlyMap<number, string>>;
}

/** The tabs that each chat works in, as long as the backend runs. */
export class ChatTabs {
  readonly #chats = new Map<string, Chat>();

  used(sessionId: string, tab: number, now: number): void {
    this.#chat(sessionId).tabs.set(tab, now);
  }

  /** Takes over what the browser says of the chat's tabs. */
  listed(sessionId: string, tabs: readonly Tab[]): void {
    const chat = this.#chat(sessionId);
    const open = new Set(tabs.map(({ tab }) => tab));
    for (const tab of [...chat.tabs.keys()]) if (!open.has(tab)) this.forget(sessionId, tab);
    for (const tab of open) if (!chat.tabs.has(tab)) chat.tabs.set(tab, 0);
    chat.shared = new Set(tabs.flatMap(({ tab, shared }) => (shared ? tab : [])));
  }

  count(sessionId: string): number {
    return this.#chats.get(sessionId)?.tabs.size ?? 0;
  }

  /** The chat's own tabs that are too many, the one used longest ago first; never `kept`. */
  beyond(limit: number, sessionId: string, kept: number): number[] {
    const { tabs, shared } = this.#chat(sessionId);
    const own = [...tabs].filter(([tab]) => !shared.has(tab));
    const oldest = own.filter(([tab]) => tab !== kept).sort(([, a], [, b]) => a - b);
    return oldest.slice(0, Math.max(0, own.length - limit)).map(([tab]) => tab);
  }

  forget(sessionId: string, tab: number): void {
    const chat = this.#chats.get(sessionId);
    chat?.tabs.delete(tab);
    chat?.names.delete(tab);
  }

  /** Answers the tabs that the chat had, or undefined when it never had any. */
  forgetChat(sessionId: string): number[] | undefined {
    const chat = this.#chats.get(sessionId);
    this.#chats.delete(sessionId);
    return chat && [...chat.tabs.keys()];
  }

  read(sessionId: string, { tab, elements }: Page): void {
    if (!elements) return;
    const names = elements.flatMap(({ ref, name }) => (name ? [[ref, name] as const] : []));
    this.#chat(sessionId).names.set(tab, new Map(names));
  }

  elementName(sessionId: string, tab: number, ref: number): string | undefined {
    return this.#chats.get(sessionId)?.names.get(tab)?.get(ref);
  }

  #chat(sessionId: string): Chat {
    const chat = this.#chats.get(sessionId) ?? {
      tabs: new Map(),
      shared: new Set(),
      names: new Map(),
    };
    this.#chats.set(sessionId, chat);
    return chat;
  }
}

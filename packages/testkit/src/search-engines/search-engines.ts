import { once } from "node:events";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { type EngineName, engines } from "./engines.ts";

/** A page of the scripted web. What isn't given, the engines make up. */
export interface WebPage {
  readonly title: string;
  readonly url: string;
  readonly text?: string;
  /** The outlet, for engines that tell it. */
  readonly source?: string;
  readonly published?: Date;
  /** How many people liked it, where they can. */
  readonly points?: number;
  /** Only these engines know it. */
  readonly engines?: readonly EngineName[];
}

/**
 * How an engine takes requests: `limits` holds them back by its status, `challenges` by a page that
 * asks for a person, `fails` has an error, `hangs` never answers, and a number is its delay.
 */
export type Mood = "limits" | "challenges" | "fails" | "hangs" | number;

export interface AskedEngine {
  readonly engine: EngineName;
  /** The fields of the address and of a form. */
  readonly fields: URLSearchParams;
  readonly headers: Readonly<Record<string, unknown>>;
}

/**
 * The web's search engines, with markup, redirects and advertisements as the real ones have. A page
 * is found by any word of the query.
 */
export class SearchEngines {
  /** Stands in for the engines' own addresses. */
  readonly url: string;
  readonly asked: AskedEngine[] = [];
  readonly moods: Partial<Record<EngineName, Mood>> = {};
  web: readonly WebPage[];
  readonly #server: Server;

  static async start(web: readonly WebPage[] = []): Promise<SearchEngines> {
    const server = createServer().listen(0, "127.0.0.1");
    await once(server, "listening");
    return new SearchEngines(server, web);
  }

  private constructor(server: Server, web: readonly WebPage[]) {
    const { port } = server.address() as AddressInfo;
    this.url = `http://127.0.0.1:${port}`;
    this.web = web;
    this.#server = server;
    server.on("request", (request, response) => {
      this.#serve(request, response).catch(() => response.destroy());
    });
  }

  /** The engines that were asked, in that order. */
  get names(): EngineName[] {
    return this.asked.map(({ engine }) => engine);
  }

  close(): void {
    this.#server.close();
    this.#server.closeAllConnections();
  }

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams: fields } = new URL(request.url ?? "", this.url);
    const engine = engines.find(({ path }) => path === pathname);
    if (!engine || engine.method !== request.method) {
      response.writeHead(404).end();
      return;
    }
    for (const [name, value] of new URLSearchParams(await text(request))) fields.set(name, value);
    this.asked.push({ engine: engine.name, fields, headers: request.headers });

    const mood = this.moods[engine.name] ?? 0;
    if (mood === "hangs") return;
    if (mood === "fails") return void response.writeHead(500).end("Something went wrong.");
    if (mood === "limits") return void response.writeHead(engine.limit).end();
    if (typeof mood === "number") await new Promise((resolve) => setTimeout(resolve, mood));
    const isRefused = "asksBrowsers" in engine && !isNavigation(request);
    const found = this.#find(fields.get(engine.queryField) ?? "", engine.name);
    response.setHeader("content-type", engine.type);
    response.end(mood === "challenges" || isRefused ? engine.challenge : engine.answer(found));
  }

  #find(query: string, engine: EngineName): WebPage[] {
    const words = query.toLowerCase().match(/(?<![\w:.-])[\w]+(?![\w:.])/g) ?? [];
    return this.web.filter((page) => {
      const about = `${page.title} ${page.text} ${page.url}`.toLowerCase();
      const isKnown = page.engines?.includes(engine) ?? true;
      return isKnown && words.some((word) => about.includes(word));
    });
  }
}

/** Whether the request looks like a person's who submits the form on a page. */
const isNavigation = ({ headers }: IncomingMessage) =>
  headers["sec-fetch-mode"] === "navigate" && headers.referer !== undefined;

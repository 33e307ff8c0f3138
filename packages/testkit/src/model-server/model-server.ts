/**
 * The model services of the outside world, played from a script. One server speaks for all of them, each under its
 * name:
 *
 *     const server = await startModelServer({
 *       rules: [
 *         { match: { last: "weather" }, reply: [{ thinking: "Look it up." }, { call: "Weather", args: { city: "Bern" } }] },
 *         { match: { use: 1 }, reply: [{ fault: "busy", retryAfter: 7 }] },
 *         { reply: [{ text: "Hello!" }] },
 *       ],
 *     });
 *     const baseUrl = server.url("ollama");   // or "openai-compatible", "lm-studio", "llama-server", …
 *     …
 *     server.assertClean();                   // every request was one that the real service takes, and had a rule
 *     await server.close();
 *
 * It refuses what the real services refuse. The steps and faults stand in script.ts and in the README.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { Exchange, type LoggedRequest, readBody, readText } from "./exchange.ts";
import { type Habit, type HabitName, habitsOf, withHabits } from "./habits.ts";
import { hostedFetch } from "./hosted-fetch.ts";
import { parseJson } from "./json.ts";
import { type Asked, kindOf, type ModelRequest } from "./model-request.ts";
import { playReply, playRoute, refuse } from "./play.ts";
import { type Rule, RuleBook } from "./script.ts";
import type { ScriptedModel, Service, ServiceError, WireFormat } from "./service.ts";
import { createServices, type ServiceName, type ServiceOptions } from "./services.ts";

export interface ModelServerOptions extends Partial<ServiceOptions> {
  rules?: readonly Rule[];
  /** When given, the services know these models alone; otherwise they list one and answer for any. */
  models?: ScriptedModel[];
  /** In what the servers of Chat Completions differ from the book. */
  habits?: readonly HabitName[];
  /** The only key that the services take. Without it, hosted services take any key, but not none. */
  apiKey?: string;
  port?: number;
  /** The service at the bare address, without a name in front of the path. */
  root?: ServiceName;
  onEnd?: (request: LoggedRequest) => void;
}

export async function startModelServer(options: ModelServerOptions = {}): Promise<ModelServer> {
  const server = new ModelServer(options);
  await server.listen(options.port ?? 0);
  return server;
}

export class ModelServer {
  readonly log: LoggedRequest[] = [];
  readonly rules: RuleBook;
  /** Sends requests to the hosted services' real addresses here, and all others where they belong. */
  readonly fetch: typeof fetch;
  readonly #options: ModelServerOptions;
  readonly #services: Record<ServiceName, Service>;
  readonly #habits: readonly Habit[];
  readonly #running = new Map<string, number>();
  #server: Server | undefined;
  #port = 0;

  constructor(options: ModelServerOptions) {
    this.#options = options;
    this.#habits = habitsOf(options.habits ?? []);
    this.rules = new RuleBook(options.rules ?? []);
    this.#services = createServices({ ...options, models: options.models ?? [{ id: "scripted" }] });
    this.fetch = hostedFetch((service) => this.url(service));
    if (options.root && !this.#isService(options.root))
      throw new Error(`Unknown service ${options.root}`);
  }

  url(service: ServiceName): string {
    return `${this.address}/${service}`;
  }

  get address(): string {
    return `http://127.0.0.1:${this.#port}`;
  }

  /** The requests that a model was to answer. */
  get asked(): LoggedRequest[] {
    return this.log.filter((request) => request.kind !== undefined);
  }

  /** The most requests of a model that ran at the same time. */
  mostAtOnce(model: string): number {
    const counts = this.log.filter((each) => each.model === model).map((each) => each.atOnce ?? 0);
    return Math.max(0, ...counts);
  }

  /** Fails when a request had no rule, or was one that the real service refuses. */
  assertClean(): void {
    const complaints = this.log
      .filter((request) => request.complaint !== undefined)
      .map((request) => `${request.service} ${request.path}: ${request.complaint}`);
    if (complaints.length > 0) throw new Error(complaints.join("\n"));
  }

  /** Also opens the same port again after `close`. */
  async listen(port = this.#port): Promise<void> {
    const server = createServer((request, response) => {
      this.#answer(request, response).catch((error: Error) => response.destroy(error));
    });
    await new Promise<void>((resolve, reject) => {
      server.once("error", reject).listen(port, "127.0.0.1", resolve);
    });
    this.#port = (server.address() as AddressInfo).port;
    this.#server = server;
  }

  async close(): Promise<void> {
    const server = this.#server;
    if (!server) return;
    this.#server = undefined;
    const closed = new Promise((resolve) => server.close(resolve));
    server.closeAllConnections();
    await closed;
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.close();
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const arrived = Date.now();
    const url = new URL(request.url ?? "/", this.address);
    const { name, path } = this.#addressed(url.pathname);
    const text = await readText(request);
    const log: LoggedRequest = {
      service: name,
      method: request.method ?? "GET",
      path,
      query: url.searchParams,
      headers: request.headers,
      body: readBody(text),
      text,
      arrived,
    };
    this.log.push(log);
    response.once("close", () => this.#options.onEnd?.(log));
    try {
      await this.#serve(this.#services[name], new Exchange(response, log, this.url(name)));
    } catch (error) {
      // A mistake in a script: the client sees a broken connection, and the test why.
      log.complaint = String(error);
      response.destroy();
    }
  }

  #addressed(path: string): { name: ServiceName; path: string } {
    const [, first = "", rest = ""] = /^\/([^/]+)(.*)$/.exec(path) ?? [];
    return this.#isService(first)
      ? { name: first, path: rest || "/" }
      : { name: this.#options.root ?? "openai-compatible", path };
  }

  #isService(name: string): name is ServiceName {
    return Object.hasOwn(this.#services, name);
  }

  async #serve(service: Service, exchange: Exchange): Promise<void> {
    const { method, path } = exchange.log;
    const route = service.routes[`${method} ${path}`];
    const no = (error: ServiceError) => refuse(exchange, error, service.errorBody);
    if (!route) return no({ status: 404, type: "not_found", message: `No ${method} ${path} here` });
    const badKey = this.#keyRefusal(service, exchange);
    if (badKey) return no(badKey);
    if (typeof route !== "function") return this.#ask(route, service, exchange);
    const rule = this.rules.find(requestOf(exchange));
    const steps = rule ? stepsOf(rule, requestOf(exchange)) : [];
    if (!(await playRoute(steps, exchange, service.errorBody))) await route(exchange);
  }

  #keyRefusal(service: Service, exchange: Exchange): ServiceError | undefined {
    const { apiKey } = this.#options;
    if (!service.keyOf || service.open?.includes(exchange.log.path)) return undefined;
    const key = service.keyOf(exchange);
    if (key && (apiKey === undefined || key === apiKey)) return undefined;
    const message = key ? "Incorrect API key provided" : "No API key provided";
    return { status: 401, type: "authentication_error", message };
  }

  async #ask(format: WireFormat, service: Service, exchange: Exchange): Promise<void> {
    const { log, body } = exchange;
    const refusal =
      unreadable(log.text) ?? format.refusal(body, log.headers) ?? this.#unknownModel(body.model);
    if (refusal) {
      log.complaint = refusal.message;
      return refuse(exchange, refusal, service.errorBody);
    }
    const habits = format.isChatCompletions ? this.#habits : [];
    const errorBody = habits.findLast((habit) => habit.errorBody)?.errorBody ?? service.errorBody;
    const model = this.#options.models?.find(({ id }) => id === body.model);
    const unusual = habits.map((habit) => habit.refusal?.(body, model)).find(Boolean);
    if (unusual) {
      log.refusal = unusual.message;
      return refuse(exchange, unusual, errorBody);
    }
    const request = requestOf(exchange, format.read(body));
    log.model = request.model;
    log.kind = request.kind;
    const rule = this.rules.find(request);
    if (!rule) {
      log.complaint = `no rule for ${JSON.stringify(request.last.slice(0, 200))}`;
      const error = { status: 500, type: "server_error", message: `Script: ${log.complaint}` };
      return refuse(exchange, error, service.errorBody);
    }
    this.#count(log, request.model);
    try {
      await playReply(stepsOf(rule, request), exchange, withHabits(format, habits), errorBody);
    } finally {
      this.#running.set(request.model, (this.#running.get(request.model) ?? 1) - 1);
    }
  }

  #count(log: LoggedRequest, model: string): void {
    log.atOnce = (this.#running.get(model) ?? 0) + 1;
    this.#running.set(model, log.atOnce);
  }

  #unknownModel(model: unknown): ServiceError | undefined {
    const { models } = this.#options;
    if (!models || models.some(({ id }) => id === model || id === `${model}:latest`))
      return undefined;
    const message = `The model '${model}' does not exist or you do not have access to it.`;
    return { status: 404, type: "not_found_error", message };
  }
}

function requestOf({ log }: Exchange, asked?: Asked): ModelRequest {
  const none: Asked = { model: "", system: "", last: "", tools: [], images: false };
  return {
    ...(asked ?? none),
    route: log.path,
    forModel: asked !== undefined,
    kind: asked ? kindOf(asked) : "chat",
    characters: log.text.length,
    body: log.body,
  };
}

function stepsOf({ reply }: Rule, request: ModelRequest) {
  return typeof reply === "function" ? reply(request) : reply;
}

/** Half a surrogate pair leaves the client as an escape that strict JSON parsers refuse. */
function unreadable(text: string): ServiceError | undefined {
  const problem =
    parseJson(text) === undefined
      ? "The request body is not valid JSON"
      : HALF_A_PAIR.test(text) && "The request body is not valid JSON: no low surrogate in string";
  return problem ? { status: 400, type: "invalid_request_error", message: problem } : undefined;
}

const HALF_A_PAIR =
  /(?<!\\)(?:\\\\)*(?:\\ud[89ab][0-9a-f]{2}(?!\\ud[c-f])|(?<!\\ud[89ab][0-9a-f]{2})\\ud[c-f][0-9a-f]{2})/i;

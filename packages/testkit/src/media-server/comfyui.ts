/*
 * Plays a ComfyUI server from a script: it checks graphs, queues them, reports progress and hands
 * out files, but draws nothing from them. A request enters at answer, which goes by the method and
 * the first path segment. A posted graph that passes the checks takes the next scripted outcome
 * and is put in a queue map; its run then sends events to the socket of its client id, notes the
 * files written and moves the job into the history. Files have to be uploaded before a graph loads
 * them, and the view route serves only names that a run has written.
 */
import { randomUUID } from "node:crypto";
import { isRecord } from "@velmora/protocol/rpc/jsonrpc";
import type { WebSocket } from "ws";
import {
  type Choices,
  ComfyNodes,
  classOf,
  inputsOf,
  isOutput,
  runOrder,
} from "./comfyui-nodes.ts";
import { madePng } from "./made-png.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";

/** What comes of one job. By default it ends well, with one file of each output node. */
export interface ComfyJob {
  /**
   * An empty list differs from none at all: with [] the output nodes yield nothing and no executed
   * event is sent for them.
   */
  readonly files?: readonly string[];
  /** The data of the error with which it ends. */
  readonly fails?: Readonly<Record<string, unknown>>;
  /**
   * Such a job is put in the queue named here and never run, so it leaves only through a delete or
   * an interrupt.
   */
  readonly stays?: "pending" | "running";
  /** The server takes it all the same. */
  readonly warnings?: Readonly<Record<string, unknown>>;
}

export interface ComfyScript {
  /** The files that it has, and the names of its samplers and schedulers. */
  readonly choices?: Choices;
  readonly missingNodes?: readonly string[];
  readonly jobs?: readonly ComfyJob[];
  readonly workflows?: Readonly<Record<string, string>>;
  readonly refusesSockets?: boolean;
}

interface Job {
  readonly id: string;
  readonly clientId: string;
  readonly graph: Readonly<Record<string, unknown>>;
  readonly script: ComfyJob;
}

/** A ComfyUI server, which runs graphs without drawing anything. */
export class ComfyUi implements MediaService {
  /** The graphs that it took, and the jobs that somebody ended. */
  readonly graphs: Job["graph"][] = [];
  readonly stopped: string[] = [];
  readonly #script: ComfyScript;
  readonly #jobs: ComfyJob[];
  readonly #nodes: ComfyNodes;
  readonly #sockets = new Map<string, WebSocket>();
  readonly #queue = { pending: new Map<string, Job>(), running: new Map<string, Job>() };
  readonly #history = new Map<string, object>();
  readonly #files = new Set<string>();
  readonly #uploads = new Set<string>();

  constructor(script: ComfyScript = {}) {
    this.#script = script;
    this.#jobs = [...(script.jobs ?? [])];
    this.#nodes = new ComfyNodes(script.choices ?? {}, script.missingNodes ?? []);
  }

  connected(socket: WebSocket, url: URL): void {
    if (this.#script.refusesSockets || url.pathname !== "/ws") socket.terminate();
    else this.#sockets.set(url.searchParams.get("clientId") ?? "", socket);
  }

  answer({ method, url, json, form }: LoggedMediaRequest): Response {
    // The path /userdata/workflows%2Fa.json gives the route userdata and the name
    // workflows/a.json. Only the first segment picks the case, so whatever follows /upload makes
    // no difference.
    const [, route, ...rest] = url.pathname.split("/");
    const name = decodeURIComponent(rest.join("/"));
    switch (`${method} /${route}`) {
      case "GET /system_stats":
        return Response.json({ system: { os: "posix" }, devices: [] });
      case "GET /object_info":
        return Response.json(this.#nodes.describe(name));
      case "POST /prompt":
        return this.#submit(json ?? {});
      case "GET /queue":
        return Response.json({
          queue_running: listed(this.#queue.running),
          queue_pending: listed(this.#queue.pending),
        });
      case "POST /queue":
        for (const id of (json?.delete ?? []) as string[]) this.#end(this.#queue.pending, id);
        return new Response();
      case "POST /interrupt":
        this.#end(this.#queue.running, String(json?.prompt_id));
        return new Response();
      case "GET /history":
        return Response.json(this.#history.has(name) ? { [name]: this.#history.get(name) } : {});
      case "GET /view":
        return this.#view(url.searchParams.get("filename") ?? "");
      case "POST /upload":
        return this.#upload(form);
      case "GET /userdata":
        return this.#userData(url, name);
      default:
        return new Response("404: Not Found", { status: 404 });
    }
  }

  #submit({ prompt, client_id, prompt_id }: Readonly<Record<string, unknown>>): Response {
    if (!isRecord(prompt)) return Response.json({ error: { type: "no_prompt" } }, { status: 400 });
    const complaint = this.#nodes.complaint(prompt);
    if (complaint) return Response.json(complaint, { status: 400 });
    // An upload is remembered as subfolder/name [type], so a.png sent with subfolder in and type
    // input must stand in the graph as in/a.png [input], to the letter.
    const absent = loadedFiles(prompt).find((file) => !this.#uploads.has(file));
    if (absent) return Response.json({ error: `Invalid image file: ${absent}` }, { status: 400 });
    const id = typeof prompt_id === "string" ? prompt_id : randomUUID();
    // Taken only after the checks, so a refused graph uses up no scripted job. Graphs beyond the
    // script get an empty one and end well.
    const script = this.#jobs.shift() ?? {};
    const job = { id, clientId: String(client_id), graph: prompt, script };
    this.graphs.push(prompt);
    this.#queue[script.stays ?? "running"].set(id, job);
    // Put off with setImmediate, so that this method has returned the job's id before the run
    // sends its first event.
    if (!script.stays) setImmediate(() => this.#run(job));
    return Response.json({ prompt_id: id, number: 1, node_errors: script.warnings ?? {} });
  }

  #run({ id, clientId, graph, script }: Job): void {
    const messages: [type: string, data: object][] = [["execution_start", { prompt_id: id }]];
    const outputs: Record<string, object> = {};
    // Events are kept for the history even when the client has no socket. The opening
    // execution_start goes into the history alone.
    const tell = (type: string, data: object) => {
      messages.push([type, { ...data, prompt_id: id }]);
      this.#sockets.get(clientId)?.send(JSON.stringify({ type, data: { ...data, prompt_id: id } }));
    };
    for (const node of runOrder(graph)) {
      tell("executing", { node });
      if (/KSampler$|SamplerCustom|Detailer/.test(classOf(graph[node]))) {
        tell("progress", { node, value: 1, max: 2 });
        this.#sockets.get(clientId)?.send(previewFrame());
        tell("progress", { node, value: 2, max: 2 });
      }
      const output = isOutput(graph[node]) && this.#write(classOf(graph[node]), node, script);
      if (!output) continue;
      outputs[node] = output;
      tell("executed", { node, output });
    }
    this.#queue.running.delete(id);
    // The job enters the history before the closing events go out, so a client that asks on
    // hearing them finds it. The messages array is shared, not copied, so events told after this
    // line still show up in the stored status.
    this.#history.set(id, { outputs, status: { messages } });
    if (script.fails) tell("execution_error", script.fails);
    else tell("execution_success", {});
    tell("executing", { node: null });
  }

  #write(className: string, node: string, { files }: ComfyJob): object | undefined {
    const ending = /Audio/.test(className) ? "flac" : /Video/.test(className) ? "mp4" : "png";
    // Without scripted files, node 9 of a class with Video in its name yields made_9.mp4. Scripted
    // names are used by each output node alike, while the ending still decides between audio and
    // images.
    const names = files ?? [`made_${node}.${ending}`];
    for (const name of names) this.#files.add(name);
    if (names.length === 0) return undefined;
    const written = names.map((filename) => ({ filename, subfolder: "", type: "temp" }));
    return ending === "flac" ? { audio: written } : { images: written };
  }

  #end(queue: Map<string, Job>, id: string): void {
    if (queue.delete(id)) this.stopped.push(id);
  }

  #view(name: string): Response {
    if (!this.#files.has(name)) return new Response(null, { status: 404 });
    return new Response(name.endsWith(".png") ? madePng(8, 8) : name);
  }

  #upload(form: FormData | undefined): Response {
    const file = form?.get("image");
    if (!(file instanceof File)) return new Response(null, { status: 400 });
    const { subfolder, type } = Object.fromEntries(form ?? []);
    this.#uploads.add(`${subfolder}/${file.name} [${type}]`);
    return Response.json({ name: file.name, subfolder, type });
  }

  #userData({ searchParams }: URL, file: string): Response {
    const { workflows = {} } = this.#script;
    if (searchParams.get("dir") === "workflows") {
      return Response.json(Object.keys(workflows).map((path) => ({ path, size: 10, modified: 1 })));
    }
    // The listing gives paths without the folder, while a fetch may carry workflows/ before them,
    // hence the strip. An empty text still counts as found, because only undefined leads to the
    // 404.
    const text = workflows[file.replace(/^workflows\//, "")];
    return text === undefined ? new Response(null, { status: 404 }) : new Response(text);
  }
}

const loadedFiles = (graph: Job["graph"]) =>
  Object.values(graph)
    .filter((node) => /^LoadImage/.test(classOf(node)))
    .map((node) => String(inputsOf(node).image));

const listed = (jobs: ReadonlyMap<string, Job>) =>
  [...jobs.values()].map(({ id, graph }, place) => [place, id, graph, {}, []]);

function previewFrame(): Buffer {
  // Eight bytes, the numbers 1 and 2 in big-endian order, stand before the PNG, which therefore
  // begins at byte 8.
  const header = Buffer.alloc(8);
  header.writeUInt32BE(1, 0);
  header.writeUInt32BE(2, 4);
  return Buffer.concat([header, madePng(2, 2)]);
}

import type { WebSocket } from "ws";
import { madePng } from "./made-png.ts";
import type { LoggedMediaRequest, MediaService } from "./media-server.ts";

type Told = Readonly<Record<string, unknown>>;

export interface SwarmUiOptions {
  /** Its files, by their kind. */
  readonly files?: Readonly<Record<string, readonly Told[]>>;
  readonly params?: Told;
  /** What it says over a socket once it has a job; then it closes. */
  readonly messages?: readonly Told[];
  /** It forgets so many of its first sessions. */
  readonly forgets?: number;
  /** What it answers to a job without a socket. */
  readonly images?: readonly unknown[];
}

export const SWARM_IMAGE = "View/local/a picture.png";

/** SwarmUI, which answers only those who have a session. */
export class SwarmUi implements MediaService {
  readonly #options: SwarmUiOptions;
  #sessions = 0;
  /** What came over sockets. */
  readonly jobs: Told[] = [];

  constructor(options: SwarmUiOptions = {}) {
    this.#options = options;
  }

  answer({ method, url, json = {} }: LoggedMediaRequest): Response {
    const { files = {}, params = {}, images = [SWARM_IMAGE] } = this.#options;
    if (method === "GET" && decodeURIComponent(url.pathname) === `/${SWARM_IMAGE}`) {
      return new Response(new Uint8Array(madePng(8, 8)));
    }
    const route = url.pathname.replace("/API/", "");
    if (method !== "POST") return new Response("", { status: 404 });
    if (route === "GetNewSession") {
      this.#sessions += 1;
      return Response.json({ session_id: String(this.#sessions) });
    }
    const refusal = this.#refusal(json) ?? (route === "GenerateText2Image" && withoutModel(json));
    if (refusal) return Response.json(refusal);
    switch (route) {
      case "ListModels":
        return Response.json({ files: files[String(json.subtype)] ?? [] });
      case "ListT2IParams":
        return Response.json(params);
      case "GenerateText2Image":
        return Response.json({ images });
      case "InterruptAll":
      case "FreeBackendMemory":
        return Response.json({ success: true });
      default:
        return Response.json({ error: "Unknown API route" }, { status: 404 });
    }
  }

  connected(socket: WebSocket): void {
    const { messages = [] } = this.#options;
    socket.once("message", (data) => {
      const job: Told = JSON.parse(String(data));
      this.jobs.push(job);
      const refusal = this.#refusal(job) ?? withoutModel(job);
      for (const message of refusal ? [refusal] : messages) socket.send(JSON.stringify(message));
      if (!messages.some(({ stays }) => stays)) socket.close();
    });
  }

  #refusal({ session_id }: Told): Told | undefined {
    if (Number(session_id) > (this.#options.forgets ?? 0)) return undefined;
    return { error_id: "invalid_session_id", error: "Invalid session ID." };
  }
}

/** Every job begins with a picture, also one for a clip. */
const withoutModel = ({ model }: Told): Told | undefined =>
  model ? undefined : { error: "No model input given. Did your UI load properly?" };

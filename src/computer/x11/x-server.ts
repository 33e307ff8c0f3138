import { promisify } from "node:util";
import x11, { type XClient, type XDisplay } from "x11";

interface Geometry {
  readonly xPos: number;
  readonly yPos: number;
  readonly width: number;
  readonly height: number;
  readonly borderWidth: number;
  readonly depth: number;
}

/** What the server answers to the requests that have an answer. */
interface Answers {
  QueryTree: { readonly parent: number; readonly children: readonly number[] };
  GetWindowAttributes: { readonly mapState: number; readonly overrideRedirect: number };
  GetGeometry: Geometry;
  GetProperty: { readonly data: Buffer };
  GetInputFocus: { readonly focus: number };
  QueryPointer: { readonly rootX: number; readonly rootY: number };
  GetImage: { readonly data: Buffer };
  InternAtom: number;
  /** A bit for each key that is pressed now. */
  QueryKeymap: Buffer;
  GetKeyboardMapping: readonly (readonly number[])[];
}

type Request = (...values: readonly unknown[]) => void;

/** A connection to the X server, with answers that can be awaited. */
export class XServer {
  readonly root: number;
  readonly display: XDisplay;
  readonly #client: XClient;
  readonly #atoms = new Map<string, Promise<number>>();

  private constructor(display: XDisplay) {
    this.display = display;
    this.#client = display.client;
    this.root = display.screen[0]?.root ?? 0;
    // Windows vanish between two requests all the time; whoever asked learns of it.
    this.#client.on("error", () => {});
  }

  static async connect(): Promise<XServer> {
    return new XServer(await promisify(x11.createClient)());
  }

  ask<Name extends keyof Answers>(
    name: Name,
    ...values: readonly unknown[]
  ): Promise<Answers[Name]> {
    return new Promise((done, fail) => {
      const answered = (error: Error | null, answer: Answers[Name]) =>
        error ? fail(error) : done(answer);
      this.#request(name)(...values, answered);
    });
  }

  /** For requests without an answer. */
  tell(name: string, ...values: readonly unknown[]): void {
    this.#request(name)(...values);
  }

  newId(): number {
    return this.#client.AllocID();
  }

  extension<Extension>(name: string): Promise<Extension> {
    return new Promise((done, fail) => {
      this.#client.require<Extension>(name, (error, found) => (error ? fail(error) : done(found)));
    });
  }

  onEvent(listener: (event: Readonly<Record<string, unknown>>) => void): void {
    this.#client.on("event", listener);
  }

  onEnd(listener: () => void): void {
    this.#client.on("end", listener);
  }

  /** All that happened until now has been told when this settles. */
  async sync(): Promise<void> {
    await this.ask("GetInputFocus");
  }

  close(): void {
    this.#client.terminate();
  }

  /** A window's property; empty when it has none, or is gone. */
  async property(window: number, name: string): Promise<Buffer> {
    try {
      const { data } = await this.ask("GetProperty", 0, window, await this.#atom(name), 0, 0, 1024);
      return data;
    } catch {
      return Buffer.alloc(0);
    }
  }

  #atom(name: string): Promise<number> {
    const atom = this.#atoms.get(name) ?? this.ask("InternAtom", false, name);
    this.#atoms.set(name, atom);
    return atom;
  }

  #request(name: string): Request {
    const requests = this.#client as unknown as Readonly<Record<string, Request>>;
    const request = requests[name];
    if (!request) throw new Error(`The X server has no request ${name}.`);
    return request.bind(this.#client);
  }
}

/*
 * Draws the glow on a canvas of its own with WebGL 2, one animation frame at a time. `create`
 * builds the field, `attach` puts its canvas into a host and `setLit` starts the fade in or out.
 * From then on `#step` moves the fade level, fires new bursts, drops old ones, draws and asks for
 * the next frame, until the field is unlit and fully faded. `detach` takes the canvas out but
 * keeps the context for another `attach`; `dispose` gives up the context too, so the field can't
 * be used after it.
 */
import { type GlowBurst, glowBurstSeconds, livingBursts, newBurst } from "./glow-bursts.ts";
import { glowPalette } from "./glow-palette.ts";
import { createGlowProgram, glowMaxBursts, loseGlContext } from "./glow-program.ts";

/**
 * Seconds for a full fade in, and below it for a full fade out.
 */
const glowRiseSeconds = 0.7;
const glowFallSeconds = 0.85;
/** The most that a frame may advance, so that a hidden page doesn't jump when it is shown. */
const longestStep = 0.1;
/**
 * Upper bound for the canvas's pixels, which `#resized` keeps by scaling both sides alike.
 */
const glowPixelBudget = 4_000_000;

/** A field of small cells on which bursts of light spread while it is lit. */
export class UltracodeField {
  readonly #canvas: HTMLCanvasElement;
  readonly #gl: WebGL2RenderingContext;
  readonly #uniform: (name: string) => WebGLUniformLocation | null;
  /**
   * Times count from here, which keeps them small enough for the shader's 32-bit floats to resolve
   * single frames.
   */
  readonly #epoch = performance.now();

  /**
   * In CSS pixels, unlike the canvas's own width and height, which are in drawing pixels.
   */
  #size = { width: 0, height: 0 };
  #bursts: readonly GlowBurst[] = [];
  #nextBurst = 0;
  #isLit = false;
  #litAt = 0;
  /**
   * Minus infinity makes the first lighting count as one after a long pause.
   */
  #lastActive = Number.NEGATIVE_INFINITY;
  /** How far it has faded in. */
  #level = 0;
  #seed = Math.random() * 100;
  /**
   * Null until the first draw, so that the look is applied then in either theme.
   */
  #isDark: boolean | null = null;
  /**
   * Not null exactly while a frame is requested; `#run` relies on this to keep a single loop
   * going.
   */
  #frame: number | null = null;
  #lastFrame = 0;
  #end: (() => void) | null = null;

  private constructor(
    canvas: HTMLCanvasElement,
    gl: WebGL2RenderingContext,
    program: WebGLProgram,
  ) {
    this.#canvas = canvas;
    this.#gl = gl;
    // biome-ignore lint/correctness/useHookAtTopLevel: WebGL's word, not React's
    gl.useProgram(program);
    const locations = new Map<string, WebGLUniformLocation | null>();
    this.#uniform = (name) => {
      // Null is a valid answer for a uniform that the program lacks, so only undefined means "not
      // looked up yet".
      const known = locations.get(name);
      if (known !== undefined) return known;
      const location = gl.getUniformLocation(program, name);
      locations.set(name, location);
      return location;
    };
  }

  /** "no-context" may work another time; "unsupported" never will on this device. */
  static create(): UltracodeField | "no-context" | "unsupported" {
    const canvas = document.createElement("canvas");
    canvas.ariaHidden = "true";
    canvas.className = "absolute inset-0 size-full";
    const gl = canvas.getContext("webgl2", {
      alpha: true,
      antialias: false,
      depth: false,
      stencil: false,
    });
    if (!gl) return "no-context";
    const program = createGlowProgram(gl);
    if (program) return new UltracodeField(canvas, gl, program);
    // Has to be read before the context is given up on the next line, after which it would count
    // as lost in any case.
    const wasLost = gl.isContextLost();
    loseGlContext(gl);
    return wasLost ? "no-context" : "unsupported";
  }

  get lost(): boolean {
    return this.#gl.isContextLost();
  }

  /** Draws in the host until `detach`. */
  attach(host: HTMLElement, onLost: () => void): void {
    // Ends an earlier attachment first, so its listeners and observer don't pile up.
    this.detach();
    host.append(this.#canvas);
    // Wipes the picture that may be left from the last host.
    this.#gl.clear(this.#gl.COLOR_BUFFER_BIT);
    const visibility = () => (document.hidden ? this.#stop() : this.#run());
    const lost = () => {
      this.#stop();
      onLost();
    };
    const sizes = new ResizeObserver(([entry]) => entry && this.#resized(entry));
    // Browsers that don't know this box throw on it. The plain observer then reports CSS sizes,
    // which `#resized` multiplies by `devicePixelRatio`.
    try {
      sizes.observe(this.#canvas, { box: "device-pixel-content-box" });
    } catch {
      sizes.observe(this.#canvas);
    }
    document.addEventListener("visibilitychange", visibility);
    this.#canvas.addEventListener("webglcontextlost", lost);
    this.#end = () => {
      this.#stop();
      sizes.disconnect();
      document.removeEventListener("visibilitychange", visibility);
      this.#canvas.removeEventListener("webglcontextlost", lost);
      this.#canvas.remove();
    };
  }

  detach(): void {
    this.#end?.();
    this.#end = null;
  }

  dispose(): void {
    // Detaching first removes the `webglcontextlost` listener, so giving up the context on purpose
    // doesn't reach `onLost`.
    this.detach();
    loseGlContext(this.#gl);
  }

  setLit(isLit: boolean): void {
    if (isLit === this.#isLit) return;
    this.#isLit = isLit;
    if (isLit) {
      const now = this.#now();
      // Relighting soon after the glow was last active keeps the same random pattern, so light
      // that still fades doesn't jump to other cells.
      if (now - this.#lastActive > glowBurstSeconds) this.#seed = Math.random() * 100;
      // Must be set before `#fire`: a burst that starts exactly at `#litAt` gets no jitter and the
      // weakest ramp, at most 0.85 × 0.45 = 0.38.
      this.#litAt = now;
      this.#fire(now);
    }
    this.#run();
  }

  #now(): number {
    return (performance.now() - this.#epoch) / 1000;
  }

  #fire(now: number): void {
    this.#bursts = livingBursts([...this.#bursts, newBurst(this.#size, now, this.#litAt)], now);
    // The next burst follows after 0.3 to 0.75 seconds.
    this.#nextBurst = now + 0.3 + Math.random() * 0.45;
  }

  #resized({ contentRect, devicePixelContentBoxSize }: ResizeObserverEntry): void {
    const { width, height } = contentRect;
    const device = devicePixelContentBoxSize?.[0];
    const wide = device?.inlineSize ?? width * devicePixelRatio;
    const high = device?.blockSize ?? height * devicePixelRatio;
    // 4000 by 2000 device pixels are twice the budget, so the scale is √0.5 and the canvas becomes
    // 2828 by 1414. It doesn't go above 1, so small canvases keep their full resolution.
    const scale = Math.min(1, Math.sqrt(glowPixelBudget / Math.max(1, wide * high)));
    this.#canvas.width = Math.max(1, Math.round(wide * scale));
    this.#canvas.height = Math.max(1, Math.round(high * scale));
    this.#size = { width, height };
    // Setting a canvas's width or height clears it, so a visible glow is redrawn at once instead
    // of blinking until the next frame.
    if (this.#level > 0) this.#draw(this.#now());
  }

  #run(): void {
    // Safe to call at any time: does nothing while a frame is pending, or when there is nothing to
    // see or draw on.
    if (this.#frame !== null || document.hidden || !this.#canvas.isConnected || this.lost) return;
    this.#lastFrame = this.#now();
    this.#frame = requestAnimationFrame(() => this.#step());
  }

  #stop(): void {
    if (this.#frame !== null) cancelAnimationFrame(this.#frame);
    this.#frame = null;
  }

  #step(): void {
    const now = this.#now();
    const step = Math.min(longestStep, now - this.#lastFrame);
    // Cleared before `#run` below, which would otherwise take the frame as still pending and end
    // the loop.
    this.#frame = null;
    const change = this.#isLit ? step / glowRiseSeconds : -step / glowFallSeconds;
    this.#level = Math.min(1, Math.max(0, this.#level + change));
    if (this.#isLit && now >= this.#nextBurst) this.#fire(now);
    this.#bursts = livingBursts(this.#bursts, now);
    this.#draw(now);
    // The draw above already left the canvas empty at level 0, so the loop can rest until `#run`
    // is called again.
    if (!this.#isLit && this.#level === 0) return;
    this.#lastActive = now;
    this.#run();
  }

  #draw(now: number): void {
    const gl = this.#gl;
    const palette = glowPalette(this.#canvas);
    if (palette.isDark !== this.#isDark) {
      this.#isDark = palette.isDark;
      Object.assign(this.#canvas.style, palette.look);
    }
    const { width, height } = this.#canvas;
    const size = [Math.max(1, this.#size.width), Math.max(1, this.#size.height)] as const;
    gl.viewport(0, 0, width, height);
    gl.clearColor(0, 0, 0, 0);
    gl.clear(gl.COLOR_BUFFER_BIT);
    gl.uniform2f(this.#uniform("uSize"), ...size);
    gl.uniform1f(this.#uniform("uScale"), width / size[0]);
    gl.uniform1f(this.#uniform("uTime"), now);
    // Eases the linear level at both ends: 0.25 becomes about 0.16, while 0, 0.5 and 1 stay as
    // they are.
    gl.uniform1f(this.#uniform("uEnvelope"), this.#level ** 2 * (3 - 2 * this.#level));
    gl.uniform1f(this.#uniform("uSeed"), this.#seed);
    // Starts out as zeros, so slots without a burst have strength 0. `livingBursts` keeps the list
    // within `glowMaxBursts`; a longer one would make `set` throw.
    const bursts = new Float32Array(glowMaxBursts * 4);
    this.#bursts.forEach(({ column, row, start, strength }, index) => {
      bursts.set([column, row, start, strength], index * 4);
    });
    gl.uniform4fv(this.#uniform("uBursts"), bursts);
    gl.uniform3fv(this.#uniform("uChargeStart"), palette.chargeStart);
    gl.uniform3fv(this.#uniform("uChargeEnd"), palette.chargeEnd);
    gl.uniform3fv(this.#uniform("uInkCool"), palette.inkCool);
    gl.uniform3fv(this.#uniform("uInkHot"), palette.inkHot);
    gl.uniform4fv(this.#uniform("uInk"), palette.ink);
    gl.uniform3fv(this.#uniform("uCharge"), palette.charge);
    gl.drawArrays(gl.TRIANGLES, 0, 3);
  }
}

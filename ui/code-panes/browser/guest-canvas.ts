import type { BrowserGuest, GuestFrame } from "@velmora/protocol/desktop-guest";

/**
 * Shows a page of the desktop app's Browser pane on a canvas, and lets the person use it there: the
 * canvas needs the focus for keys, so it should have a `tabIndex`. Returns what ends it; the page lives
 * on until it is closed.
 */
export function showGuest(guest: BrowserGuest, canvas: HTMLCanvasElement): () => void {
  const ended = new AbortController();
  const { signal } = ended;
  const stops = [
    guest.onFrame(drawOn(canvas)),
    guest.onState(({ cursor }) => {
      canvas.style.cursor = cursor;
    }),
  ];
  const observer = new ResizeObserver(() => {
    const { clientWidth: width, clientHeight: height } = canvas;
    guest.resize(width && height ? { width, height, scale: devicePixelRatio } : null);
  });
  observer.observe(canvas);

  for (const type of ["mousedown", "mouseup", "mousemove"] as const) {
    const send = (event: MouseEvent) => {
      if (type === "mousedown") canvas.focus();
      guest.input({ ...heldKeys(event), ...mouseFacts(event), type });
    };
    canvas.addEventListener(type, send, { signal });
  }
  // The page has menus of its own, or none.
  canvas.addEventListener("contextmenu", (event) => event.preventDefault(), { signal });
  const scroll = (event: WheelEvent) => {
    event.preventDefault();
    const { offsetX: x, offsetY: y, deltaX, deltaY } = event;
    guest.input({ ...heldKeys(event), type: "wheel", x, y, deltaX, deltaY });
  };
  canvas.addEventListener("wheel", scroll, { signal, passive: false });
  for (const type of ["keydown", "keyup"] as const) {
    const send = (event: KeyboardEvent) => {
      // The pane's own clipboard events follow these.
      if (isClipboardKey(event)) return;
      event.preventDefault();
      const { key, code, keyCode, location, repeat } = event;
      guest.input({ ...heldKeys(event), type, key, code, keyCode, location, repeat });
    };
    canvas.addEventListener(type, send, { signal });
  }
  const paste = (event: ClipboardEvent) => {
    if (document.activeElement !== canvas) return;
    event.preventDefault();
    guest.input({ type: "text", text: event.clipboardData?.getData("text/plain") ?? "" });
  };
  document.addEventListener("paste", paste, { signal });
  const copy = async () => {
    if (document.activeElement !== canvas) return;
    await navigator.clipboard.writeText(await guest.selectedText());
  };
  document.addEventListener("copy", () => void copy().catch(() => {}), { signal });

  return () => {
    ended.abort();
    observer.disconnect();
    guest.resize(null);
    for (const stop of stops) stop();
  };
}

/** Frames come faster than they can be decoded at times; only the newest counts then. */
function drawOn(canvas: HTMLCanvasElement): (frame: GuestFrame) => void {
  const context = canvas.getContext("2d", { alpha: false });
  let next: GuestFrame | null = null;
  let isDrawing = false;
  const draw = async () => {
    isDrawing = true;
    while (next) {
      const { mime, dataBase64 } = next;
      next = null;
      const bytes = Uint8Array.from(atob(dataBase64), (letter) => letter.charCodeAt(0));
      const picture = await createImageBitmap(new Blob([bytes], { type: mime }));
      if (canvas.width !== picture.width) canvas.width = picture.width;
      if (canvas.height !== picture.height) canvas.height = picture.height;
      context?.drawImage(picture, 0, 0);
      picture.close();
    }
    isDrawing = false;
  };
  return (frame) => {
    next = frame;
    if (!isDrawing) void draw();
  };
}

const heldKeys = ({ altKey, ctrlKey, metaKey, shiftKey }: MouseEvent | KeyboardEvent) => ({
  altKey,
  ctrlKey,
  metaKey,
  shiftKey,
});

const mouseFacts = ({ offsetX, offsetY, button, buttons, detail }: MouseEvent) => ({
  x: offsetX,
  y: offsetY,
  button,
  buttons,
  detail,
});

const isClipboardKey = ({ ctrlKey, metaKey, code }: KeyboardEvent) =>
  (ctrlKey || metaKey) && (code === "KeyC" || code === "KeyV");

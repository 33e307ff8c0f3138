/*
 * Turns the DOM-like events of a window into DevTools input commands. Each event leads to one
 * command: text is inserted as it is, while wheel, key and mouse events are translated first, as
 * the protocol has its own names for types and buttons and packs the modifiers into one number.
 */
import type { GuestInput } from "@velmora/protocol/desktop-guest";
import type { DevtoolsSession } from "../runtime/browser/devtools.ts";

/**
 * The place in this list is a DOM button number, so 1 is the middle button and 2 the right.
 */
const BUTTONS = ["left", "middle", "right", "back", "forward"] as const;

const MOUSE_TYPES = {
  mousedown: "mousePressed",
  mouseup: "mouseReleased",
  mousemove: "mouseMoved",
} as const;

/** Does to the page what the person did to its picture. */
export async function dispatchInput(page: DevtoolsSession, event: GuestInput): Promise<void> {
  switch (event.type) {
    case "text":
      await page.send("Input.insertText", { text: event.text });
      return;
    case "wheel": {
      const { x, y, deltaX, deltaY } = event;
      const modifiers = modifiersOf(event);
      await page.send("Input.dispatchMouseEvent", {
        type: "mouseWheel",
        ...{ x, y, deltaX, deltaY, modifiers },
      });
      return;
    }
    case "keydown":
    case "keyup":
      await page.send("Input.dispatchKeyEvent", keyOf(event));
      return;
    default:
      await page.send("Input.dispatchMouseEvent", {
        type: MOUSE_TYPES[event.type],
        x: event.x,
        y: event.y,
        // A move has the button that is held, and a press its own.
        button: event.type === "mousemove" ? heldButton(event.buttons) : buttonOf(event.button),
        buttons: event.buttons,
        clickCount: event.type === "mousemove" ? 0 : event.detail,
        modifiers: modifiersOf(event),
      });
  }
}

const buttonOf = (button: number) => BUTTONS[button] ?? "none";

/**
 * These bits run in another order than the button numbers: 2 is right and 4 is middle. With
 * several held the first match wins, so 3 gives left.
 */
function heldButton(buttons: number) {
  if (buttons & 1) return "left";
  if (buttons & 2) return "right";
  return buttons & 4 ? "middle" : "none";
}

type Held = Readonly<Record<"altKey" | "ctrlKey" | "metaKey" | "shiftKey", boolean>>;

/**
 * Ctrl with Shift gives 2 + 8 = 10.
 */
const modifiersOf = ({ altKey, ctrlKey, metaKey, shiftKey }: Held) =>
  Number(altKey) + 2 * Number(ctrlKey) + 4 * Number(metaKey) + 8 * Number(shiftKey);

function keyOf(event: Extract<GuestInput, { type: "keydown" | "keyup" }>) {
  const { key, code, keyCode, location, repeat, type } = event;
  // Shift is left out, since it still types a character, such as a capital.
  const isTyped = !event.ctrlKey && !event.metaKey && !event.altKey;
  // Counts code points, so an emoji of two UTF-16 units is one letter, while a name such as
  // ArrowLeft is none.
  const letter = [...key].length === 1 ? key : undefined;
  const text = isTyped && type === "keydown" ? (key === "Enter" ? "\r" : letter) : undefined;
  return {
    type: type === "keyup" ? "keyUp" : text === undefined ? "rawKeyDown" : "keyDown",
    key,
    code,
    location,
    windowsVirtualKeyCode: keyCode,
    autoRepeat: repeat,
    modifiers: modifiersOf(event),
    ...(text !== undefined && { text }),
  } as const;
}

/*
 * Checks what a window asks of a page and gives the checked value its type. The name of a command
 * picks its variant, and within an input command the type of the event picks the fields it needs,
 * so an unknown name or type fails to parse.
 */
import { z } from "zod";

/** What a window tells one of its pages in the Browser pane. */
const GuestId = z.int();
const modifiers = {
  altKey: z.boolean(),
  ctrlKey: z.boolean(),
  metaKey: z.boolean(),
  shiftKey: z.boolean(),
};
const point = { x: z.number(), y: z.number() };
const Input = z.discriminatedUnion("type", [
  z.object({
    type: z.enum(["mousedown", "mouseup", "mousemove"]),
    ...point,
    ...modifiers,
    button: z.int(),
    buttons: z.int(),
    detail: z.int(),
  }),
  z.object({
    type: z.literal("wheel"),
    ...point,
    ...modifiers,
    deltaX: z.number(),
    deltaY: z.number(),
  }),
  z.object({
    type: z.enum(["keydown", "keyup"]),
    ...modifiers,
    key: z.string(),
    code: z.string(),
    keyCode: z.int(),
    location: z.int(),
    repeat: z.boolean(),
  }),
  z.object({ type: z.literal("text"), text: z.string() }),
]);
/**
 * Zero, negative and larger sizes fail. At the limits, 10,000 × 8 makes a picture 80,000 pixels
 * wide.
 */
const Size = z.object({
  width: z.number().positive().max(10_000),
  height: z.number().positive().max(10_000),
  scale: z.number().positive().max(8),
});
/**
 * A null size says that the page is no longer shown, which stops its pictures.
 */
export const GuestCommand = z.discriminatedUnion("name", [
  z.object({ id: GuestId, name: z.literal("load"), value: z.string().max(2048) }),
  z.object({ id: GuestId, name: z.literal("resize"), value: Size.nullable() }),
  z.object({ id: GuestId, name: z.literal("input"), value: Input }),
  z.object({ id: GuestId, name: z.literal("back") }),
  z.object({ id: GuestId, name: z.literal("reload") }),
  z.object({ id: GuestId, name: z.literal("state") }),
  z.object({ id: GuestId, name: z.literal("close") }),
]);
export type GuestCommand = z.infer<typeof GuestCommand>;

import { useElementSize } from "../../client/use-element-size.ts";

/** In the unit in which everything is measured, so that it grows with people's text size. */
const roomForAsideRem = 56;

/** Whether an element has room for something beside the conversation. Give it the `ref`. */
export function useRoomForAside() {
  const { ref, width } = useElementSize();
  const rem = Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
  return { ref, hasRoom: width >= roomForAsideRem * rem };
}

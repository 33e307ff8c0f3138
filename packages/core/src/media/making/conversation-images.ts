import { IMAGE_ID_PREFIX, imageId } from "@velmora/protocol/images";
import type { Message } from "@velmora/protocol/messages";
import { fitImage, MB } from "../../providers/images/fit-image.ts";
import { sniffMime } from "../../providers/images/image-header.ts";
import type { BlobStore } from "../../store/blob-store.ts";
import type { ImageInput } from "../media-adapter.ts";
import { ImageCallError } from "./image-call-error.ts";

const MAX_INPUT_SIDE = 2048;
const MAX_INPUT_BYTES = 20 * MB;

/** What a picture is wanted for: the first word of its file name, and how the advice begins. */
const USES = {
  input: "To use an image file",
  frame: "To start from an image file",
} as const;

/**
 * The pictures of one conversation, by their short ids. Nothing else can be named: a path would
 * reach files that nobody has allowed the call to read.
 */
export class ConversationImages {
  readonly #blobs: Pick<BlobStore, "read">;
  readonly #ids: ReadonlyMap<string, string>;

  constructor(blobs: Pick<BlobStore, "read">, messages: readonly Message[]) {
    this.#blobs = blobs;
    this.#ids = new Map(blobsIn(messages).map((blob) => [imageId(blob), blob]));
  }

  /** A picture as models get it. Fails with an `ImageCallError`. */
  async input(id: string, use: keyof typeof USES = "input"): Promise<ImageInput> {
    const { bytes, mime } = await this.read(id, use);
    const fitted = await fitImage(bytes, mime, MAX_INPUT_SIDE, MAX_INPUT_BYTES);
    if (!fitted.ok) throw new ImageCallError(`The image ${id} ${fitted.reason}.`);
    const { image } = fitted;
    const name = `${use}-${id}.${image.mime.replace("image/", "")}`;
    return { bytes: new Uint8Array(image.bytes), mime: image.mime, name };
  }

  async read(id: string, use: keyof typeof USES = "input") {
    if (!id.startsWith(IMAGE_ID_PREFIX)) {
      throw new ImageCallError(
        `"${id}" isn't an image id. ${USES[use]}, open it with Read first, then pass the id you get.`,
      );
    }
    const blob = this.#ids.get(id);
    if (blob === undefined) {
      const known = [...this.#ids.keys()].join(", ");
      const others = known && ` Images here: ${known}.`;
      throw new ImageCallError(`There's no image ${id} in this conversation.${others}`);
    }
    const bytes = await this.#blobs.read(blob);
    const mime = sniffMime(bytes);
    if (!mime) throw new ImageCallError(`${id} isn't an image.`);
    return { bytes, mime };
  }
}

function blobsIn(messages: readonly Message[]): string[] {
  return messages
    .flatMap(({ parts }) => parts)
    .flatMap((part) => (part.type === "tool_result" ? part.content : [part]))
    .flatMap((part) => {
      if (part.type === "image") return part.blob;
      return part.type === "context" && part.notice?.kind === "area" ? part.notice.mask.blob : [];
    });
}

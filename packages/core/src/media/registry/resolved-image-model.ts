import type { ImageModelInfo, ImageProviderConfig } from "@velmora/protocol/images";
import type { HttpFetch } from "../../http/follow-redirects.ts";
import type { ImageAdapter } from "../media-adapter.ts";

/** A media model that somebody is about to use. */
export interface ResolvedImageModel {
  readonly adapter: ImageAdapter;
  readonly info: ImageModelInfo;
  readonly config: ImageProviderConfig;
  /** The person's computer that runs it, and how requests are sent from there. */
  readonly personal?: { readonly deviceId: string; readonly fetch: HttpFetch };
}

/*
 * Handles the media providers, the list of image models and the library of what was made. Most
 * calls go straight to the media service, while the two try-out calls also grant the new file to
 * the caller, so that their page can load it. Failures of models and workflows pass through shared
 * wrappers that turn them into errors for the client.
 */
import { imagePreset } from "@velmora/protocol/image-presets";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { generatedImagesFor } from "../../media/media-library.ts";
import { imageModelsFor } from "../clients/shown-to.ts";
import { modelOp, workflowRefusal } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { CallContext, HandlerFamily } from "../handler-family.ts";

/**
 * Used when the caller gives no limit. A limit that is given, say 200, passes through unchanged.
 */
const PAGE = 60;

/** The services that make pictures, clips and sounds, and what they made. */
export const mediaHandlers: HandlerFamily = (services) => {
  const { media, images, audio, database, settings, blobAccess } = services;

  /** Nothing of the admin's refers to the new file yet, which the page is about to show. */
  const shown = <Made extends { readonly blob: string }>(made: Made, context: CallContext) => {
    // Granted before the result is returned, since the client may ask for the blob as soon as it
    // knows its name.
    blobAccess.grant(me(context).id, made.blob);
    return made;
  };

  return {
    "imageProviders.status": () => media.statusList(),
    "imageProviders.detect": () => media.detect(),
    "imageProviders.test": (draft) => media.test(draft),
    "imageProviders.tryImage": async ({ draft, modelId }, context) =>
      shown(await modelOp(() => images.tryImage(draft, modelId)), context),
    "imageProviders.trySound": async ({ draft, modelId }, context) =>
      shown(await modelOp(() => audio.trySound(draft, modelId)), context),

    "imageProviders.save": (draft) => {
      const { id, name, preset, apiKey, apiKeyFromEnv, apiKeyFromProvider } = draft;
      const saved = settings.effective.imageProviders.find((provider) => provider.id === id);
      // One source is enough. The saved key counts too, so somebody who edits a provider needn't
      // type the key again.
      const hasKey = apiKey || apiKeyFromEnv || apiKeyFromProvider || saved?.apiKey;
      // A draft whose preset isn't found skips this check, because the optional chain gives
      // undefined, which isn't "required".
      if (imagePreset(preset)?.key === "required" && !hasKey) {
        // Thrown before media.save runs, so a refused draft changes nothing.
        throw appError("missing_key", `${name} needs an API key.`);
      }
      return modelOp(() => media.save(draft));
    },

    "imageProviders.remove": async ({ id }) => {
      await media.remove(id);
      return { ok: true };
    },
    "imageProviders.refresh": ({ id }) => media.refresh(id),
    "imageProviders.parseWorkflow": (source) => media.parseWorkflow(source).catch(workflowRefusal),
    "imageProviders.savedWorkflows": ({ id }) => media.savedWorkflows(id).catch(workflowRefusal),

    "imageModels.list": async (_input, context) =>
      imageModelsFor(context.connection, await media.listModels(me(context).id)),

    "generatedImages.list": ({ limit = PAGE, ...filter }, context) =>
      generatedImagesFor(database, me(context).id, { ...filter, limit }),
  };
};

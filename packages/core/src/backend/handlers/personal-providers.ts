/*
 * Manages the model and image servers on people's own computers, with the same steps for both
 * kinds. Detecting, testing and adding need the computer that the caller sits at, which `device`
 * finds or refuses; listing, refreshing, removing and changing a known server work from anywhere.
 * Detection asks the computer over its device link, checks the shape of the answer and leaves out
 * what is already saved there. Each call passes on the caller's user id, which keeps one person's
 * servers apart from another's.
 */
import { DetectedImageServer } from "@velmora/protocol/images";
import { isPersonalProviderId, LocalServer, parseModelRef } from "@velmora/protocol/models";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { DeviceLinkError } from "../../workspaces/device-link-error.ts";
import { callerDevice } from "../clients/caller-device.ts";
import { deviceErrors, modelOp } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { CallContext, HandlerFamily } from "../handler-family.ts";

/** The model and media servers that people run on their own computers, each its owner's alone. */
export const personalProviderHandlers: HandlerFamily = (services) => {
  const { providers, media, deviceLinks } = services;

  /** The computer that the caller sits at. */
  const device = (context: CallContext): string => {
    // Asks for a computer that offers the `http` service; `undefined` means that the caller isn't
    // at one.
    const id = callerDevice(services, context, "http");
    if (id !== undefined) return id;
    const message =
      "Models on your computer are added from the desktop app there, signed in to this server.";
    throw appError("unsupported", message);
  };
  /** A provider that is known stays on its computer, and can be changed from anywhere. */
  const deviceFor = (
    id: string,
    own: readonly { readonly id: string }[],
    context: CallContext,
  ): string | null => (own.some((provider) => provider.id === id) ? null : device(context));

  return {
    "personalProviders.list": (_input, context) => providers.personalProviders(me(context).id),

    "personalProviders.detect": async (_input, context) => {
      const { id: userId } = me(context);
      // Throws before anything is sent when the caller sits at no such computer.
      const deviceId = device(context);
      const answer = await deviceErrors(() =>
        deviceLinks.request(userId, deviceId, { op: "providers.detect" }),
      );
      // Just the providers on this computer count. The same local address on another computer of
      // the person is a different server and must not hide this one.
      const known = providers
        .personalProviders(userId)
        .filter((provider) => provider.deviceId === deviceId);
      // The answer comes from another program, so its shape is checked before use. A server is
      // dropped when type and address both match a saved one; the same address with another type
      // stays in the list.
      return LocalServer.array()
        .parse(answer)
        .filter(
          ({ type, baseUrl }) =>
            !known.some((provider) => provider.type === type && provider.baseUrl === baseUrl),
        );
    },

    "personalProviders.test": (draft, context) => {
      // Found outside `modelOp`, so the refusal reaches the caller without passing through that
      // wrapper.
      const deviceId = device(context);
      return modelOp(() => providers.testPersonal(me(context).id, deviceId, draft));
    },

    "personalProviders.save": (draft, context) => {
      const { id: userId } = me(context);
      // This is `null` for an id that the person already has, which lets a browser tab rename a
      // provider. A new id needs the caller's computer, and without one this line throws before
      // anything is saved.
      const deviceId = deviceFor(draft.id, providers.personalProviders(userId), context);
      return modelOp(() => providers.savePersonal(userId, deviceId, draft));
    },

    "personalProviders.remove": ({ id }, context) =>
      modelOp(async () => {
        await providers.removePersonal(me(context).id, id);
        return { ok: true };
      }),

    "personalProviders.refresh": ({ id }, context) => providers.refreshPersonal(me(context).id, id),

    "personalProviders.probeTools": ({ ref }, context) => {
      // For `openai/gpt` the provider id is `openai`, which isn't a personal one, so the call ends
      // here with `forbidden`.
      if (!isPersonalProviderId(parseModelRef(ref)?.providerId ?? "")) {
        throw appError("forbidden", "Only your own models can be tested here.");
      }
      // The user id goes along, unlike in `models.probeTools`, because the model belongs to this
      // person alone.
      return modelOp(() => providers.probeTools(ref, me(context).id));
    },

    "personalImageProviders.list": (_input, context) => media.personalProviders(me(context).id),

    "personalImageProviders.detect": async (_input, context) => {
      const { id: userId } = me(context);
      const deviceId = device(context);
      const answer = await deviceErrors(async () => {
        try {
          // The `await` is needed: without it a rejected request would leave the `try` block
          // before the `catch` could see it.
          return await deviceLinks.request(userId, deviceId, { op: "images.detect" });
        } catch (error) {
          // A computer that doesn't know this request answers `unsupported`, which becomes advice
          // to update. Other errors go on to `deviceErrors` unchanged.
          const isTooOld = error instanceof DeviceLinkError && error.code === "unsupported";
          if (!isTooOld) throw error;
          const message = "Update the desktop app on this computer to find image servers on it.";
          throw appError("unsupported", message);
        }
      });
      const known = media
        .personalProviders(userId)
        .filter((provider) => provider.deviceId === deviceId);
      // Image servers are compared by address alone, without a type.
      return DetectedImageServer.array()
        .parse(answer)
        .filter(({ baseUrl }) => !known.some((provider) => provider.baseUrl === baseUrl));
    },

    "personalImageProviders.test": (draft, context) => {
      const deviceId = device(context);
      return modelOp(() => media.testPersonal(me(context).id, deviceId, draft));
    },

    "personalImageProviders.save": (draft, context) => {
      const { id: userId } = me(context);
      // The same rule as for models, but checked against the saved image servers.
      const deviceId = deviceFor(draft.id, media.personalProviders(userId), context);
      return modelOp(() => media.savePersonal(userId, deviceId, draft));
    },

    "personalImageProviders.remove": ({ id }, context) =>
      modelOp(async () => {
        await media.removePersonal(me(context).id, id);
        return { ok: true };
      }),

    "personalImageProviders.refresh": ({ id }, context) =>
      media.refreshPersonal(me(context).id, id),
  };
};

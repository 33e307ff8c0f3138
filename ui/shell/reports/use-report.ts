/*
 * Holds the state and the actions of the report dialog. Drafts, pictures and the kind come from
 * the shared report store, while choices such as the chat, diagnostics and the last failure live
 * in this hook. Two cached queries feed the preview: one collects details from this client, the
 * other asks the server to prepare its diagnostics and the chosen chat. Sending goes through the
 * same two queries, submits the result, and then clears the sent draft and leaves a receipt.
 */
import { useQuery, useQueryClient } from "@tanstack/react-query";
import { useParams } from "@tanstack/react-router";
import type { SessionSummary } from "@velmora/protocol/domain";
import { reportTextProblem } from "@velmora/protocol/report-text";
import type { ReportKind } from "@velmora/protocol/reports";
import { useState } from "react";
import { useAppInfo } from "../../client/app-info.ts";
import { describeError } from "../../client/describe-error.ts";
import { collectReportClient } from "../../client/diagnostics/collect-report-client.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useSessions } from "../../client/session-queries.ts";
import { useReportStore } from "./report-store.ts";

/**
 * Shared by both queries, so sending within 30 seconds of the preview reuses what was shown
 * instead of collecting it again.
 */
const cached = { staleTime: 30_000, gcTime: 60_000 };

export interface SentReport {
  readonly id: string;
  readonly kind: ReportKind;
}

/** A report as it is put together in its dialog: what goes with it, what is missing, and sending it. */
export function useReport() {
  const { open, kind, drafts, shots, fromHere, sent } = useReportStore();
  const draft = drafts[kind];
  const here = useParams({ strict: false, select: ({ sessionId }) => sessionId }) as
    | string
    | undefined;
  const [wantsDiagnostics, setWantsDiagnostics] = useState(false);
  // Fixed at the first render: going to another page later changes here but not this. The initial
  // values of hasChat and chosenChat are kept in the same way.
  const [startedHere] = useState(fromHere && here !== undefined);
  const [hasChat, setHasChat] = useState(startedHere);
  const [chosenChat, chooseChat] = useState(here);
  const [showsErrors, setShowsErrors] = useState(false);
  const [sending, setSending] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);
  const [receipt, setReceipt] = useState<SentReport | null>(null);

  const { data: info } = useAppInfo();
  const sessions = useSessions({}, { enabled: open });
  const chats = hereFirst(sessions.data, here);
  // A choice counts while it is in the list. If the report started on a session that is not
  // listed, perhaps because the list is still loading, this stays null rather than attaching some
  // other chat. In the remaining cases the first of the list stands in: with no choice made and
  // chats a and c, it is a.
  const chatId = !hasChat
    ? null
    : chats?.some(({ id }) => id === chosenChat)
      ? (chosenChat ?? null)
      : startedHere && chosenChat === here
        ? null
        : (chats?.[0]?.id ?? null);
  // An issue includes diagnostics whatever the switch says; a feature request does so when asked.
  const hasDiagnostics = kind === "issue" || wantsDiagnostics;

  const client = {
    queryKey: ["reports", "client"],
    queryFn: collectReportClient,
    ...cached,
  };
  // Switching diagnostics or choosing another chat changes the key, and with it which prepared
  // answer is shown and sent.
  const preparation = {
    queryKey: ["reports", "prepare", hasDiagnostics, chatId],
    queryFn: () =>
      rpcClient.call("reports.prepare", {
        ...{ kind, diagnostics: hasDiagnostics, chatSessionId: chatId },
      }),
    ...cached,
  };
  // With neither diagnostics nor a chat there is nothing for the server to gather, so both the
  // preview and sending skip this call.
  const needsPreparation = hasDiagnostics || chatId !== null;
  const queryClient = useQueryClient();
  const clientQuery = useQuery({ ...client, enabled: open });
  const prepared = useQuery({
    ...preparation,
    enabled: open && info?.reports === true && needsPreparation,
  });

  // Worked out on every render but handed out after the first attempt to send, so an untouched
  // form shows no complaints.
  const problems = {
    title: reportTextProblem("title", draft.title),
    description: reportTextProblem("description", draft.description),
  };
  // False while the app info is still loading; an unknown answer does not block sending.
  const isUnavailable = info !== undefined && info.reports !== true;

  const send = async () => {
    setShowsErrors(true);
    if (problems.title || problems.description || sending || isUnavailable) return;
    setSending(true);
    setFailure(null);
    try {
      // fetchQuery takes an answer that is still fresh and otherwise waits for a new one, so
      // sending also works before the preview has finished.
      const { app, diagnostics } = await queryClient.fetchQuery(client);
      // The original error is swapped for one that tells the person how to go on. It lands in the
      // catch below, and nothing has been submitted by then.
      const share = needsPreparation
        ? await queryClient.fetchQuery(preparation).catch(() => {
            throw new Error(
              "The diagnostics could not be collected. Turn them off and send again.",
            );
          })
        : null;
      // An empty contact spreads to nothing, so the field is left out of the request instead of
      // being sent as an empty text. Where both sides of the diagnostics have a field, the
      // client's value wins, as in the preview.
      const contact = draft.contact.trim();
      const { id } = await rpcClient.call("reports.submit", {
        ...{ kind, app, title: draft.title.trim(), description: draft.description.trim() },
        ...(contact && { contact }),
        diagnostics:
          hasDiagnostics && share?.diagnostics ? { ...share.diagnostics, ...diagnostics } : null,
        chat: chatId === null ? null : (share?.chat ?? null),
        screenshots: shots.map(({ mime, dataBase64, width, height }) => ({
          ...{ mime, dataBase64, width, height },
        })),
      });
      // Reached once the server has given an id. A failed submit skips these lines, so the draft
      // and the choices remain for another try.
      setReceipt({ id, kind });
      sent(kind);
      setWantsDiagnostics(false);
      setHasChat(false);
    } catch (error) {
      setFailure(describeError(error).message);
    } finally {
      setSending(false);
    }
  };

  return {
    kind,
    draft,
    problems: showsErrors ? problems : { title: null, description: null },
    hideProblems: () => setShowsErrors(false),
    /** Why nothing can be sent here. */
    unavailable: !isUnavailable
      ? null
      : info.reports === undefined
        ? "This server is too old to send reports. Ask its admin to update it."
        : "An admin turned off reports on this server.",
    diagnostics: {
      included: hasDiagnostics,
      include: setWantsDiagnostics,
      preview: prepared.data?.diagnostics && {
        ...prepared.data.diagnostics,
        ...clientQuery.data?.diagnostics,
      },
      loading: prepared.isFetching || clientQuery.isFetching,
    },
    chat: {
      included: hasChat,
      include: setHasChat,
      id: chatId,
      choose: chooseChat,
      /** Undefined while they load. */
      choices: chats,
      here,
      preview: prepared.data?.chat,
    },
    preparing: prepared.isFetching,
    preparationError: prepared.error,
    send,
    sending,
    failure,
    receipt,
  };
}

export type Report = ReturnType<typeof useReport>;

/**
 * Moves the session of the current page to the front, which also makes it the fallback choice: a,
 * b, c with b here becomes b, a, c. When it is not found, or the list has not loaded, the list is
 * returned as it is.
 */
function hereFirst(
  sessions: readonly SessionSummary[] | undefined,
  here: string | undefined,
): readonly SessionSummary[] | undefined {
  const own = sessions?.find(({ id }) => id === here);
  return own && sessions ? [own, ...sessions.filter((session) => session !== own)] : sessions;
}

/*
 * Mounts a page that renders made-up answers and steps with the real conversation components. The
 * hash of the address picks the view: none gives the whole gallery, "#stream" an answer that
 * grows, and anything else is taken as a session id. Contexts around the gallery supply what the
 * components would otherwise get from the app, such as the workspace root and the renderer for
 * notices. The router runs in memory, which leaves the browser's hash free for that choice.
 */
import "../kit/styles.css";
import { QueryClientProvider } from "@tanstack/react-query";
import {
  createMemoryHistory,
  createRootRoute,
  createRouter,
  RouterProvider,
} from "@tanstack/react-router";
import { StrictMode, useEffect, useState } from "react";
import { createRoot } from "react-dom/client";
import { queryClient } from "../client/query-client.ts";
import { OpenPathContext } from "../conversation/markdown/open-path-context.ts";
import { ProseMarkdown } from "../conversation/markdown/prose-markdown.tsx";
import { ActivitySteps } from "../conversation/steps/activity-steps.tsx";
import { NestedTranscript } from "../conversation/steps/nested-transcript.tsx";
import { NoticeStep } from "../conversation/steps/notice-step.tsx";
import { RefusalNotice } from "../conversation/steps/refusal-notice.tsx";
import { WorkspaceRootContext } from "../conversation/steps/step-contexts.ts";
import { StepGroups } from "../conversation/steps/step-groups.tsx";
import { NoticeStepRendererContext } from "../conversation/steps/step-renderers.ts";
import { TaskListBar } from "../conversation/steps/task-list-bar.tsx";
import { ThinkingBlock } from "../conversation/steps/thinking-block.tsx";
import { TurnErrorBanner } from "../conversation/steps/turn-error-banner.tsx";
import { TranscriptViewContext } from "../conversation/transcript-view.ts";
import { RunInTerminalContext } from "../kit/code/run-in-terminal-context.ts";
import { GallerySection } from "./gallery-section.tsx";
import { sampleAnswer } from "./sample-answer.ts";
import { memorySteps, runningSteps, sampleRoot, thoughts, workSteps } from "./sample-steps.ts";

/** An answer that arrives word by word, again and again. */
function StreamingAnswer() {
  // Number of characters shown so far, counted in UTF-16 units as `slice` does. It may pass the
  // end of the text, where `slice` simply returns all of it.
  const [length, setLength] = useState(0);
  useEffect(() => {
    // Adds 12 characters every 50 ms, about 240 a second. The updater form matters: the effect
    // runs with an empty dependency list, so a plain `length + 12` would see 0 each time and stay
    // at 12.
    const timer = setInterval(() => setLength((before) => before + 12), 50);
    // In development StrictMode runs the effect, its cleanup and the effect again. Without the
    // cleanup two timers would be left and the text would grow twice as fast.
    return () => clearInterval(timer);
  }, []);
  // Turns true once the last character is shown, which tells the markdown component that no more
  // text follows.
  const isWhole = length >= sampleAnswer.length;
  return <ProseMarkdown text={sampleAnswer.slice(0, length)} streaming={!isWhole} />;
}

/** Answers and steps of a made-up conversation, to look at and to work by hand. */
function TranscriptGallery() {
  // Read from the browser's `location` while rendering. Nothing here listens for hash changes, so
  // reload the page after editing the hash. An address without a hash gives an empty string, which
  // falls through to the gallery.
  const { hash } = location;
  if (hash === "#stream") return <StreamingAnswer />;
  // With a backend behind the page (`npm run stand -- --watch`), a real conversation by its id.
  if (hash) return <NestedTranscript sessionId={hash.slice(1)} />;
  // The same step objects appear in several sections, so a change to the sample data shows in all
  // of them. The path and command contexts wrap the Code section alone and just log to the
  // console; the last section repeats its two step lists under the "verbose" view.
  return (
    <main className="mx-auto grid max-w-[1680px] items-start gap-6 px-4 py-6 md:grid-cols-2 xl:grid-cols-3">
      <GallerySection title="An answer">
        <ProseMarkdown text={sampleAnswer} streaming={false} />
      </GallerySection>
      <GallerySection title="Steps of a Code session">
        <OpenPathContext value={(path) => console.info("open", path)}>
          <RunInTerminalContext value={(command) => console.info("run", command)}>
            <ActivitySteps steps={workSteps} />
            <ActivitySteps steps={runningSteps} live />
            <div className="vm-dense">
              <ProseMarkdown
                text={"Edited `src/main/log.ts`:\n\n```sh\nls\n```"}
                streaming={false}
              />
            </div>
          </RunInTerminalContext>
        </OpenPathContext>
        <TaskListBar
          todos={[
            { content: "One", status: "completed" },
            { content: "Two", status: "in_progress" },
          ]}
        />
      </GallerySection>
      <GallerySection title="Steps of a chat">
        <ThinkingBlock text={thoughts} active={false} />
        <ThinkingBlock text={thoughts} active />
        <StepGroups steps={workSteps} />
        <StepGroups steps={memorySteps} />
        <RefusalNotice onRetry={() => undefined} />
        <TurnErrorBanner
          error={{
            code: "limit_reached",
            message: "You have used today’s limit.",
            fix: "settings/usage",
          }}
          onRetry={() => undefined}
        />
      </GallerySection>
      <TranscriptViewContext value="verbose">
        <GallerySection title="Every step in full">
          <ActivitySteps steps={workSteps} />
          <ActivitySteps steps={runningSteps} live />
        </GallerySection>
      </TranscriptViewContext>
    </main>
  );
}

/**
 * Memory history starts at "/", where the root route alone matches, so no child routes are needed.
 */
const router = createRouter({
  routeTree: createRootRoute({
    // These contexts sit above the choice by hash, so a real session loaded by id gets the sample
    // workspace root and the notice renderer too.
    component: () => (
      <WorkspaceRootContext value={sampleRoot}>
        <NoticeStepRendererContext value={(step) => <NoticeStep step={step} />}>
          <TranscriptGallery />
        </NoticeStepRendererContext>
      </WorkspaceRootContext>
    ),
  }),
  history: createMemoryHistory(),
});

const root = document.getElementById("root");
if (root) {
  createRoot(root).render(
    <StrictMode>
      <QueryClientProvider client={queryClient}>
        <RouterProvider router={router} />
      </QueryClientProvider>
    </StrictMode>,
  );
}

/*
 * Starts the interface: runs the global setup, begins loading the app and renders it behind the
 * start gate.
 */
import "./kit/styles.css";
import "./client/zod-setup.ts";
import { QueryClientProvider } from "@tanstack/react-query";
import { lazy, StrictMode, Suspense } from "react";
import { createRoot } from "react-dom/client";
import { installErrorCapture } from "./client/last-error.ts";
import { queryClient } from "./client/query-client.ts";
import { ErrorBoundary } from "./kit/error-boundary.tsx";
import { Toaster } from "./kit/toaster.tsx";
import { FocusRingMarker } from "./shell/focus-ring-marker.ts";
import { LoadingScreen } from "./shell/start/loading-screen.tsx";
import { StartGate } from "./shell/start/start-gate.tsx";

FocusRingMarker(document);
installErrorCapture();

// Asked for at once, but apart: a person who has yet to sign in doesn't wait for all the pages.
const app = import("./shell/app.tsx");
/**
 * `lazy` is given the promise already under way, so rendering `App` doesn't begin a second load.
 */
const App = lazy(() => app);

const root = document.getElementById("root");
if (root) {
  // The toaster stands outside the error boundary, so toasts can still appear when the boundary
  // has replaced the app with its error message.
  createRoot(root).render(
    <StrictMode>
      <QueryClientProvider client={queryClient}>
        <ErrorBoundary title="Velmora couldn’t be shown">
          <StartGate>
            <Suspense fallback={<LoadingScreen />}>
              <App />
            </Suspense>
          </StartGate>
        </ErrorBoundary>
        <Toaster />
      </QueryClientProvider>
    </StrictMode>,
  );
}

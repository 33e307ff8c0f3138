interface SignIn<Credentials> {
  credentials(options: { readonly force: boolean }): Promise<Credentials>;
}

/**
 * Sends a request with the credentials of a sign-in, and again with renewed ones when they are
 * refused. Who isn't signed in gets the answer that the service itself would give.
 * @param SignedOut what the sign-in throws when there are no credentials
 */
export async function sendSignedIn<Credentials>(
  auth: SignIn<Credentials>,
  SignedOut: new () => Error,
  send: (credentials: Credentials) => Promise<Response>,
): Promise<Response> {
  const attempt = async (force: boolean): Promise<Response> => {
    const credentials = await auth.credentials({ force }).catch((error: unknown) => {
      if (error instanceof SignedOut) return error;
      throw error;
    });
    if (!(credentials instanceof SignedOut)) return send(credentials);
    const error = { code: "unauthorized", message: credentials.message };
    return Response.json({ error }, { status: 401 });
  };
  const response = await attempt(false);
  if (response.status !== 401) return response;
  await response.body?.cancel();
  return attempt(true);
}

/** What the backend says about signing in here. The start gate sets it before anything is shown. */
let localMode = false;
let identityProviders = false;
let passkeys = true;
let switchingConnection = false;

/** The backend is this computer's own, reached from the desktop app. */
export const isLocalMode = () => localMode;
export const setLocalMode = (value: boolean) => {
  localMode = value;
};

export const hasIdentityProviders = () => identityProviders;
export const setHasIdentityProviders = (value: boolean) => {
  identityProviders = value;
};

export const passkeysAllowed = () => passkeys;
export const setPasskeysAllowed = (value: boolean) => {
  passkeys = value;
};

/** The desktop app is changing its backend: what looks like a sign-out meanwhile is none. */
export const isSwitchingConnection = () => switchingConnection;
export const setSwitchingConnection = (value: boolean) => {
  switchingConnection = value;
};

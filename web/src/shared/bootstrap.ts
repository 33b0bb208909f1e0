// What the program tells its main page before anything else.
declare global {
    interface Window {
        readonly __TARN_APP_BOOTSTRAP__?: {
            /** Google's name for this program; empty where players can't sign in with Google. */
            readonly googleClientId?: string;
            readonly runtime?: { readonly buildChannel?: string };
        };
        readonly __TARN_API_BASE_URL?: string;
    }
}

export const bootstrap = window.__TARN_APP_BOOTSTRAP__;
export const apiBase = window.__TARN_API_BASE_URL;

import { type Answers, clickOn, find, never, refused, type Samples } from "../../../gallery/sample";

const signedOut = { auth_read_session: null };
const known = { ...signedOut, auth_read_remembered_login: { identifier: "Lindenwald" } };
const withGoogle = { ...known, bootstrap: { googleClientId: "1-a" } };

const page = (answers: Answers, after: () => unknown = () => find(".row")) => ({ address: "/settings/account", answers, after });
const signIn = clickOn(".sign-in .button");

export default {
    "nobody has signed in yet": { ...page(signedOut), everyScale: true },
    "signed out": page(known),
    "signing in": page({ ...known, auth_sign_in: never }, signIn),
    "a name that is refused": page({ ...known, auth_sign_in: refused("invalid_identifier") }, signIn),
    "a service with passwords": page({ ...known, auth_sign_in: refused("invalid_credentials") }, signIn),
    "no service": page({ ...known, auth_sign_in: refused("connect") }, signIn),
    "signed in": { ...page({}), everyScale: true },
    "with Google": page(withGoogle),
    "in the browser": page({ ...withGoogle, auth_google_sign_in: never }, clickOn(".row > .button")),
    "Google has answered": page(
        { ...withGoogle, auth_google_sign_in: { credential: "a.b.c" }, auth_sign_in: never },
        clickOn(".row > .button"),
    ),
    "Google fails": page({ ...withGoogle, auth_google_sign_in: refused("google_sign_in_failed") }, clickOn(".row > .button")),
    "first start": { address: "/", answers: signedOut, everyScale: true },
    "a match without a player": {
        address: "/",
        answers: {
            ...signedOut,
            runtime_get_lcu_diagnostic: { status: "ready", currentSummoner: { gameName: "Lindenwald", tagLine: "2207" } },
            overlay_get_runtime_snapshot: { rawPhase: "InProgress" },
        },
        after: () => find(".section"),
    },
} satisfies Samples;

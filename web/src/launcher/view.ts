import type { Download, LauncherState } from "./state";
import type { Texts } from "./texts";

// All that the page shows of a state.
export interface View {
    status: string;
    strong?: boolean;
    track?: number | "sliding"; // how full it is, from 0 to 1
    amount?: string;
    pace?: string;
    note?: string;
    retry?: boolean;
    busy?: boolean; // an installer is being started: the launcher stays
}

const megabyte = 1024 * 1024;
const megabytes = (bytes: number) => (bytes / megabyte).toFixed(bytes < 100 * megabyte ? 1 : 0);

const downloadView = ({ version, downloaded, contentLength }: Download, speed: number, texts: Texts): View => {
    const known = contentLength !== null && contentLength > 0;
    const pace = speed > 0 ? [`${(speed / megabyte).toFixed(1)} MB/s`] : [];
    if (speed > 0 && known) pace.push(texts.left(Math.ceil(Math.max(0, contentLength - downloaded) / speed)));
    return {
        status: texts.updating(version),
        strong: true,
        track: known ? Math.min(1, downloaded / contentLength) : "sliding",
        amount: `${megabytes(downloaded)}${known ? ` / ${megabytes(contentLength)}` : ""} MB`,
        pace: pace.join(" · "),
    };
};

const failureNote = (reason: string, seconds: number, texts: Texts): string => {
    if (reason === "package") return texts.packageNote(seconds);
    if (reason === "installer") return texts.installFailNote(seconds);
    return texts.failNote(seconds);
};

export const viewOf = (state: LauncherState, speed: number, texts: Texts): View => {
    switch (state.state) {
        case "delta":
        case "full":
            return downloadView(state, speed, texts);
        case "installing":
            return { status: texts.installing(state.version), strong: true, track: "sliding", note: texts.installNote, busy: true };
        case "reinstall":
            return { status: texts.reinstalling(state.version), strong: true, track: "sliding", note: texts.reinstallNote, busy: true };
        case "failed":
            return { status: texts.failed, strong: true, note: failureNote(state.reason, state.seconds, texts), retry: true };
        case "mainTimedOut":
            return { status: texts.mainTimedOut, strong: true, note: texts.mainTimedOutNote, retry: true };
        case "starting":
            return { status: texts.starting, track: "sliding" };
        default:
            return { status: texts.checking, track: "sliding" };
    }
};

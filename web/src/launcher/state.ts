// What the program tells the launcher, as it comes from the native side.
export interface Download {
    state: "delta" | "full";
    version: string;
    downloaded: number;
    contentLength: number | null;
}

export type LauncherState =
    | { state: "checking" | "starting" | "mainTimedOut" }
    | Download
    | { state: "installing" | "reinstall"; version: string }
    | { state: "failed"; reason: string; seconds: number };

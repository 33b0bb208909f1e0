import { native } from "../shared/native";
import { DownloadSpeed } from "./download_speed";
import type { LauncherState } from "./state";
import { textsFor } from "./texts";
import { viewOf } from "./view";

// The native side sets the identity before the page loads, and calls the render function with each new state.
declare global {
    interface Window {
        tarnivelLauncherIdentity?: { locale: string; version: string; beta: boolean };
        tarnivelLauncherRender?: (state: LauncherState) => void;
    }
}

const { locale, version, beta } = window.tarnivelLauncherIdentity ?? { locale: "zh-CN", version: "", beta: false };
const texts = textsFor(locale);
const speed = new DownloadSpeed();

const element = (id: string) => document.getElementById(id)!;
const button = (id: string, text: string, action: () => Promise<unknown>) => {
    const found = element(id);
    found.title = text;
    found.ariaLabel = text;
    found.onclick = () => void action().catch(reportError);
    return found;
};

const close = button("close", texts.close, () => native.window.close());
const retry = button("retry", texts.retry, () => native.invoke("launcher_retry"));

const render = (state: LauncherState) => {
    const download = state.state === "delta" || state.state === "full";
    if (!download) speed.reset();
    const view = viewOf(state, download ? speed.next(state, performance.now()) : 0, texts);

    element("status").textContent = view.status;
    element("status").classList.toggle("strong", view.strong ?? false);
    element("track").hidden = view.track === undefined;
    element("track").classList.toggle("sliding", view.track === "sliding");
    element("bar").style.transform = typeof view.track === "number" ? `scaleX(${view.track})` : "";
    element("meta").hidden = view.amount === undefined;
    element("amount").textContent = view.amount ?? "";
    element("pace").textContent = view.pace ?? "";
    element("note").textContent = view.note ?? "";
    element("actions").hidden = !view.retry;
    close.hidden = view.busy ?? false;
};

document.documentElement.lang = locale === "en-US" ? locale : "zh-CN";
element("version").textContent = beta ? `${texts.beta} ${version.split("-", 1)[0]}` : version;
retry.textContent = texts.retry;
element("card").onpointerdown = (event) => {
    if (event.button === 0 && !(event.target as Element).closest("button")) void native.window.startDragging().catch(reportError);
};
window.tarnivelLauncherRender = render;
render({ state: "checking" });

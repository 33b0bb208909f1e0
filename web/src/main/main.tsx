import "./boot";
import { render } from "preact";
import { firstLocale } from "../shared/hooks";
import { native } from "../shared/native";
import { followAccount } from "../shared/source";
import { App } from "./app";
import { lookAfterCompanion } from "./companion_presence";
import { followViewport } from "./viewport";

const [locale] = await Promise.all([
    firstLocale(),
    // Drawn without it, columns would keep the widths of another one.
    document.fonts.load("1em Figtree").catch(reportError),
]);
render(<App first={locale} />, document.body);

followViewport();

// The window is shown only now, so nothing here may wait for a frame to be drawn.
await native.invoke("runtime_mark_main_ready");
await followAccount();
void lookAfterCompanion().catch(reportError);

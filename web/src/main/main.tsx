import { render } from "preact";
import { native } from "../shared/native";
import { App } from "./app";
import type { Locale } from "./texts";

const { locale } = await native
    .invoke<{ locale: Locale }>("settings_get_client_locale")
    .catch(() => ({ locale: "zh-CN" as const }));
render(<App first={locale} />, document.body);

// The window is shown only now, so nothing here may wait for a frame to be drawn.
await native.invoke("runtime_mark_main_ready");

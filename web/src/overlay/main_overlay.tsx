import { render } from "preact";
import { native } from "../shared/native";
import type { Locale } from "../shared/texts";
import { visuals } from "../shared/visuals";
import { Overlay } from "./overlay";
import { keepReporting } from "./surfaces";

const { locale } = await native
    .invoke<{ locale: Locale }>("settings_get_client_locale")
    .catch(() => ({ locale: "zh-CN" as const }));
visuals.use(() => {}); // from the start: no panel may appear that the player has hidden
render(<Overlay first={locale} />, document.body);

// The program answers with all that is to be seen at this moment.
await native.invoke("overlay_ready_main").catch(reportError);
keepReporting();

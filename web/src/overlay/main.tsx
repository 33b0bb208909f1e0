import { render } from "preact";
import { native } from "../shared/native";
import { Overlay } from "./overlay";
import { keepReporting } from "./surfaces";

const { locale } = await native.invoke<{ locale: string }>("settings_get_client_locale").catch(() => ({ locale: "zh-CN" }));
document.documentElement.lang = locale;
render(<Overlay />, document.body);

// The program answers with all that is to be seen at this moment.
await native.invoke("overlay_ready_main").catch(reportError);
keepReporting();

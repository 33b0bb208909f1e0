import { render } from "preact";
import { firstLocale } from "../shared/hooks";
import { native } from "../shared/native";
import { followErrors } from "../shared/reports";
import { visuals } from "../shared/visuals";
import { Overlay } from "./overlay";
import { keepReporting } from "./surfaces";

followErrors();
visuals.use(() => {}); // from the start: no panel may appear that the player has hidden
render(<Overlay first={await firstLocale()} />, document.body);

// The program answers with all that is to be seen at this moment.
await native.invoke("overlay_ready_main").catch(reportError);
keepReporting();

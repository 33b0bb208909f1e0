import { companionWindow } from "../../shared/companion";
import { session } from "../../shared/session";
import { shortcuts } from "../../shared/shortcuts";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { Tip } from "../../shared/tips";
import * as texts from "./texts";

/** How the coach is asked in a match: the companion has the text box for it. */
export default () => {
    const t = useTexts(texts);
    const { value: companion } = useSource(companionWindow, ({ enabled, visible }) => ({ enabled, visible }));
    const { value: user } = useSource(session);
    const { value: keys } = useSource(shortcuts, ({ companionInvokeChat }) => companionInvokeChat?.combo);
    if (!companion?.enabled || !user || !keys) return null;
    return <Tip name="questions" text={companion.visible ? t.tip(keys) : t.tipWhileHidden(keys)} />;
};

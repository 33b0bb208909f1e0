import { companionWindow } from "../../shared/companion";
import { session } from "../../shared/session";
import { shortcuts } from "../../shared/shortcuts";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { Tip } from "../../shared/tips";
import * as texts from "./texts";

/** How the coach is asked in a match, for a player who has the companion to write to. */
export default () => {
    const t = useTexts(texts);
    const { value: isThere } = useSource(companionWindow, ({ enabled, visible }) => enabled && visible);
    const { value: user } = useSource(session);
    const { value: keys } = useSource(shortcuts, ({ companionInvokeChat }) => companionInvokeChat?.combo);
    return isThere && user && keys ? <Tip name="questions" text={t.tip(keys)} /> : null;
};

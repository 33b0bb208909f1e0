import { call } from "../../shared/call";
import { useTexts } from "../../shared/texts";
import * as texts from "./close_texts";

/** Takes the window away for this draft. */
export const CloseButton = () => {
    const t = useTexts(texts);
    return (
        <button type="button" class="close" aria-label={t.close} title={t.close} onClick={() => void call("overlay_close_for_draft").catch(reportError)}>
            ×
        </button>
    );
};

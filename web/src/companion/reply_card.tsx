import { call } from "../shared/call";
import { useTexts } from "../shared/texts";
import * as texts from "./texts";

/** Nobody says it aloud, so it lasts until the player has read it. Until then the companion hears nobody. */
export const endReply = (itemId: string) => call("companion_session_mark_reply_playback_drained", { itemId, reason: "read" });

/** What the companion says, beside it. */
export const ReplyCard = ({ text, close }: { text: string; close: () => void }) => {
    const t = useTexts(texts);
    return (
        <section class="panel reply" role="status">
            <p class="scrolls">{text}</p>
            <button type="button" class="quiet" aria-label={t.close} onClick={close}>
                <svg viewBox="0 0 16 16">
                    <path d="M4 4l8 8M12 4l-8 8" />
                </svg>
            </button>
        </section>
    );
};

import { steadyNow } from "../shared/clock";
import { useEnd, useEvent, useKept } from "../shared/hooks";
import { ownStatusWords, statusWords } from "../shared/status_words";
import { type Guidance, type StatusLight, statusAfter } from "./contract";

/** The status that is on now. */
export const useStatus = () => {
    const [light, setLight] = useKept<StatusLight | null>("status", null);
    useEvent<Guidance>("tarn:live-guidance-update", (card) => setLight((now) => statusAfter(now, card, steadyNow())));
    useEnd(light?.until, () => setLight(null));
    return light;
};

export const Status = ({ tone, label, short }: StatusLight) => (
    <li data-tone={tone}>
        {statusWords(tone, label)}
        {ownStatusWords(label) && ownStatusWords(short) && <small>{ownStatusWords(short)}</small>}
    </li>
);

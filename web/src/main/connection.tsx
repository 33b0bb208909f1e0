import { useAnswer } from "../shared/hooks";
import { type Diagnostic, connectionState } from "./connection_state";
import { useTexts } from "./texts";

declare global {
    interface Window {
        readonly __TARN_APP_BOOTSTRAP__?: { readonly canReadMatches: boolean };
    }
}
const canReadMatches = window.__TARN_APP_BOOTSTRAP__?.canReadMatches ?? true;

export const Connection = () => {
    const [diagnostic] = useAnswer<Diagnostic>("runtime_get_lcu_diagnostic", "tarn:lcu-diagnostic");
    const [version] = useAnswer<string>("runtime_get_app_version");
    const texts = useTexts();
    const { mood, title, note } = connectionState(diagnostic ?? null, texts);

    return (
        <section class={`connection ${mood}`}>
            <svg class="lanes" viewBox="0 0 560 860" fill="none" aria-hidden="true">
                <path d="M-40 250c190 0 320 110 320 330v320M600 250c-190 0-320 110-320 330" />
                <circle class="halo" cx="280" cy="216" r="46" />
                <circle class="player" cx="280" cy="216" r="20" />
            </svg>
            <div aria-live="polite" hidden={diagnostic === undefined}>
                <h1>{title}</h1>
                <p>{note}</p>
                {!canReadMatches && <p class="warning">{texts.matchesUnreadable}</p>}
            </div>
            <footer>{version && `Tarnivel ${version}`}</footer>
        </section>
    );
};

import { useLayoutEffect } from "preact/hooks";
import { native } from "../shared/native";
import type { AugmentOffer } from "./augments";

const stateOf = ({ currentAugments = [], runtime = {} }: AugmentOffer) => {
    if (runtime.refreshing) return "refreshing";
    if (!runtime.panelVisible) return "hidden";
    if (runtime.choiceUnavailable) return "no_data";
    if (!currentAugments.length || currentAugments.some(({ loading }) => loading)) return "loading";
    return currentAugments.every(({ no_data: isUnknown }) => isUnknown) ? "no_data" : "ready";
};

/** Tells the program when the player sees what it has published, which is some time after it was drawn. */
export const useReceipt = (offer: AugmentOffer) => {
    const { currentAugments = [], runtime } = offer;
    const delivery = runtime?.deliveryDiagnostic;
    useLayoutEffect(() => {
        if (!delivery) return;
        const begun = performance.now();
        const tell = () => {
            const visible = runtime.panelVisible === true;
            const shown = visible ? currentAugments : [];
            const unknown = shown.filter(({ no_data: isUnknown }) => isUnknown).length;
            const { mayhemRuntimeGeneration, refreshGeneration, publishSeq } = delivery;
            const receipt = {
                schemaVersion: "mayhem_overlay_render_receipt_v1",
                mayhemRuntimeGeneration,
                refreshGeneration,
                publishSeq,
                renderState: stateOf(offer),
                visible,
                renderedSlotCount: shown.length,
                actionableSlotCount: shown.filter(({ loading, no_data: isUnknown }) => !loading && !isUnknown).length,
                noDataCount: unknown,
                renderDurationMs: Math.min(performance.now() - begun, 60_000),
            };
            native.invoke("overlay_mayhem_render_ready", { receipt }).catch(reportError);
        };
        let frame = requestAnimationFrame(() => (frame = requestAnimationFrame(tell)));
        return () => cancelAnimationFrame(frame);
    }, [delivery?.publishSeq, delivery?.mayhemRuntimeGeneration]);
};

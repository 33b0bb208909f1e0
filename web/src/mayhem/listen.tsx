import { type ComponentType, render } from "preact";
import { useEffect, useState } from "preact/hooks";
import { call } from "../shared/call";
import { useEvent, useLocale } from "../shared/hooks";
import { native } from "../shared/native";
import type { Locale } from "../shared/texts";

/**
 * Both windows hear of augments and champions alike; each draws its own. What was told before this one listened is asked
 * for: it comes as an answer, or once more as that event.
 */
export const showMayhem = async <Offer,>(Show: ComponentType<{ offer: Offer }>, ask: string) => {
    const Page = ({ first }: { first: Locale }) => {
        useLocale(first);
        const [offer, setOffer] = useState<Offer | null>(null);
        useEvent<[Offer | null]>("tarn:mayhem-overlay-data", ([news]) => setOffer(news));
        useEffect(() => {
            call<Offer | null>(ask).then((known) => setOffer((newer) => newer ?? known), reportError);
        }, []);
        return offer && <Show offer={offer} />;
    };
    const { locale } = await native
        .invoke<{ locale: Locale }>("settings_get_client_locale")
        .catch(() => ({ locale: "zh-CN" as const }));
    render(<Page first={locale} />, document.body);
};

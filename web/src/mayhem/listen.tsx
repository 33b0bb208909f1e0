import { type ComponentType, render } from "preact";
import { useEffect, useState } from "preact/hooks";
import { call } from "../shared/call";
import { firstLocale, useEvent, useLocale } from "../shared/hooks";
import { followPageSize } from "../shared/page_size";
import type { Locale } from "../shared/texts";
import { showOnly } from "../shared/visible_areas";

/**
 * Both windows hear of augments and champions alike; each draws its own. What was told before this one listened is asked
 * for: it comes as an answer, or once more as that event.
 */
export const showMayhem = async <Offer,>(Show: ComponentType<{ offer: Offer }>, ask: string) => {
    followPageSize();
    const Page = ({ first }: { first: Locale }) => {
        useLocale(first);
        const [offer, setOffer] = useState<Offer | null>(null);
        useEvent<Offer | null>("tarn:mayhem-overlay-data", (news) => setOffer(news));
        useEffect(() => {
            call<Offer | null>(ask).then((known) => setOffer((newer) => newer ?? known), reportError);
        }, []);
        return offer && <Show offer={offer} />;
    };
    render(<Page first={await firstLocale()} />, document.body);
    showOnly(".augment, .heroes b");
};

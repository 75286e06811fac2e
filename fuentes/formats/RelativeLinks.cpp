/*
 * Rewrites links to files so that they still lead to the same file when the element that holds
 * them moves to another folder. Relocate picks Track, List or Waypoint by the type of the element
 * and goes into sets; these hand their links one by one to Link, which does the path work. A
 * Relocation has two folders, and an empty one has a meaning: without a target, links become free,
 * that is, they carry their folder with them; without a source, just free links can move. CopyFor
 * uses both in turn, first freeing, then settling.
 */
#include "formats/RelativeLinks.h"

#include <filesystem>

#include "base/UrlSchemes.h"
#include "elements/attachments/TContenedor.h"
#include "files/markup/TItemXML.h"
#include "formats/TrackPoints.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/igc/IgcSignature.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"

namespace {

// Between the folder and the link as it was: "file:///walks/./photos/hut.jpg".
constexpr std::string_view kFileScheme = "file://", kFreeFrom = "/./";

// Empty: it is in none.
std::filesystem::path FolderInLinks(const TStringNomFitx& file) {
    if (!file.Path_Absoluto()) return {};
    DString folder = file.Obten_Carpeta();
    // Links are URL text and the folder is joined to them as such, so it is encoded first.
    folder.Codifica_String_url(true, true);
    return folder.c_str();
}

TStringNomFitx FileOf(const TElementoGPS& e) {
    const TElementoGPS* const file = e.GetPersistentElem();
    return file ? file->nombre : TStringNomFitx();
}

class Relocation {
public:
    Relocation(const TStringNomFitx& from, const TStringNomFitx& to)
        : from_(FolderInLinks(from)), to_(FolderInLinks(to)), toIgc_(to.es_extension("IGC")) {}

    // "photos/hut.jpg" becomes "../walks/photos/hut.jpg". False: it stays as it is, such as an address.
    bool Link(DString& link) const {
        std::string_view own = link.View();
        std::filesystem::path from = from_;
        if (const size_t free = own.find(kFreeFrom); own.starts_with(kFileScheme) && free != own.npos) {
            from = own.substr(kFileScheme.size(), free + 1 - kFileScheme.size());
            own.remove_prefix(free + kFreeFrom.size());
        } else if (!IsFileReference(own)) {
            return false;
        }
        // A relative link whose old folder is unknown can't be followed, so it stays.
        if (from.empty()) return false;
        std::string moved(own);
        if (to_.empty()) {
            moved = std::string(kFileScheme) + (from / "." / own).string();
        } else if (from != to_) {
            // A query or fragment is no part of the path. It is cut off here and put back below,
            // or a ".." in it would be normalised away.
            const size_t end = std::min(own.find_first_of("?#"), own.size());
            // From "/walks" to "/walks/2024", "photos/hut.jpg" is first "/walks/photos/hut.jpg"
            // and then "../photos/hut.jpg".
            moved = (from / own.substr(0, end)).lexically_normal().lexically_relative(to_.lexically_normal());
            // Folders with different roots have no relative path between them; the link then
            // stays.
            if (moved.empty()) return false;
            if (!IsFileReference(moved)) moved.insert(0, "./");
            moved += own.substr(end);
        }
        // An unchanged link gives false, so that Track doesn't cancel a signature for nothing.
        // `own` is a view of `link`, which is why `link` is written last.
        if (link.View() == moved) return false;
        link = moved.c_str();
        return true;
    }

    void Waypoint(TBaliza& waypoint) const {
        if (DString link = waypoint.GetURL(); Link(link)) {
            // Read before SetURL and put back after it, so the text is the same whatever SetURL
            // does to it.
            const DString text = waypoint.GetSubString(TBaliza::LinkText);
            waypoint.SetURL(link);
            waypoint.SetSubString(TBaliza::LinkText, text);
        }
        Kept(waypoint.Contenedor.get());
    }

    void List(TBalizasBase& list) const {
        for (TBaliza& waypoint : list) Waypoint(waypoint);
        Kept(list.Contenedor.get());
    }

    void Track(TVolGPS& track) const {
        Kept(track.Contenedor.get());
        // In a track that goes into an IGC file as it was signed, the link changes only if the
        // signature is our own, which is then cancelled for renewal. Link works on a copy, because
        // the signature has to be dealt with before the track is touched.
        const bool asSigned = toIgc_ && StaysAsSigned(track);
        DString link = track.enlace;
        if ((!asSigned || track.Tipo_Firma() == TVolGPS::kOwnSignature) && Link(link)) {
            if (asSigned) track.Cancela_Firma(TVolGPS::kRenewOwnSignature);
            track.enlace = link;
        }
        for (TPuntVol& point : track.puntos) {
            if (const TBaliza* waypoint = StoredWaypoint(point)) Waypoint(const_cast<TBaliza&>(*waypoint));
            if (const std::string_view kept = KeptText(point); KeptPointText::IsIn(kept))
                if (std::string text(kept); Text(text)) SetKeptText(point, text);
        }
    }

private:
    // What only the GPX file knows: further links, those of the document, and how it had some of them.
    void Kept(TContenedor* attached) const {
        if (!attached || !attached->extensiones) return;
        for (TExtensionGPXcont& kept : *attached->extensiones)
            if (kept.etiqueta == "link" || kept.etiqueta == "url" || kept.etiqueta == "gpx" ||
                IsNoteOnReading(kept.etiqueta.View()))
                if (TItemXML* item = kept.Item()) Item(*item);
    }

    // Goes down through child elements to any depth; of the attributes, just the href of a link is
    // one.
    void Item(TItemXML& item) const {
        if (item.Nombre == "url") Link(item.Value);
        for (int i = 0; i < item.Numero(); i++)
            if (!item[i].IsAttribute)
                Item(item[i]);
            else if (item.Nombre == "link" && item[i].Nombre == "href")
                Link(item[i].Value);
    }

    // The same in elements that are kept as text.
    bool Text(std::string& text) const {
        constexpr std::string_view kLinkBegins[] = {"<link href=\"", "<url>"};
        bool any = false;
        for (const std::string_view begins : kLinkBegins)
            for (size_t at = text.find(begins); at != text.npos; at = text.find(begins, at)) {
                at += begins.size();
                // Without a closing quote or tag the length is huge, and substr and replace both
                // stop at the end of the text.
                const size_t length = text.find_first_of("\"<", at) - at;
                if (DString link = text.substr(at, length).c_str(); Link(link))
                    text.replace(at, length, link.View()), any = true;
            }
        return any;
    }

    const std::filesystem::path from_, to_;
    const bool toIgc_;
};

void Relocate(TElementoGPS& e, const Relocation& relocation) {
    if (auto* track = dynamic_cast<TVolGPS*>(&e)) return relocation.Track(*track);
    if (auto* list = dynamic_cast<TBalizasBase*>(&e)) return relocation.List(*list);
    if (auto* waypoint = dynamic_cast<TBaliza*>(&e)) return relocation.Waypoint(*waypoint);
    if (e.Tipo() != OBJ_ElementSet) return;
    for (int i = 0; i < e.Numero(); i++)
        if (TElementoGPS* member = e.ElemN(i)) Relocate(*member, relocation);
}

}  // namespace

void RelocateLinks(TElementoGPS& e, const TStringNomFitx& from, const TStringNomFitx& to) {
    const auto* const waypoint = dynamic_cast<TBaliza*>(&e);
    if (waypoint && !*waypoint->GetURL() && !waypoint->Contenedor) return;  // most have none
    Relocate(e, Relocation(from, to));
}

void FreeLinks(TElementoGPS& e, const TElementoGPS& holder) { RelocateLinks(e, FileOf(holder), {}); }

void SettleLinks(TElementoGPS& e, const TElementoGPS& holder) {
    // Without an absolute path there is nothing to be relative to, and the links stay free until
    // there is a file.
    if (const TStringNomFitx file = FileOf(holder); file.Path_Absoluto()) RelocateLinks(e, {}, file);
}

std::unique_ptr<TBaliza> CopyFor(const TBalizasBase& list, const TBaliza& waypoint) {
    auto copy = std::make_unique<TBaliza>(waypoint);
    if (const auto* from = dynamic_cast<const TBalizasBase*>(waypoint.padre)) TakeNamespaces(*copy, *from);
    // The holder is the original, since its file is the one that the copied links are still
    // relative to.
    FreeLinks(*copy, waypoint);
    SettleLinks(*copy, list);
    return copy;
}

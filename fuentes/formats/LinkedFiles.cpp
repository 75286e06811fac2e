/*
 * Finds the files that relative links name, and rewrites such links so that they still lead there
 * from another folder. MovedLinks changes the elements themselves: Add() walks a list of
 * waypoints, or a track with the waypoints on its points, and Move() notes the former link before
 * it sets the new one. The destructor puts the noted ones back unless Keep() has dropped them, so
 * the elements must outlive the object.
 */
#include "formats/LinkedFiles.h"

#include <filesystem>
#include <mutex>

#include "base/UrlSchemes.h"
#include "base/threads/MainThread.h"
#include "files/folders/SafePaths.h"
#include "formats/TrackPoints.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

LinkedFile FindLinkedFile(const DString& link, const TStringNomFitx& owner) {
    const int end = link.strchrs(1, "?#");
    const DString name = end < 0 ? link : link.SubString(0, end), place = link.SubString(name.strlen());
    LinkedFile linked;
    // As the file is called, or as a page would have it.
    for (const auto& [path, rest] :
         {std::pair(link, DString()), {name, place}, {DString(DecodedAddress(name.View()).c_str()), place}}) {
        // For "my%20hut.html#way" this tries the whole text, then "my%20hut.html", then "my
        // hut.html", the last two with the place "#way". The whole comes first because a file name
        // may itself hold '#'. When none is found, `file` is left as the decoded name and `place`
        // is empty.
        TStringNomFitx beside = path;
        beside.Arregla_dir_carac();
        beside.Set_Path_del_Fitx(owner);
        linked.isThere = FindInAnyCase(beside, linked.file);
        if (linked.isThere) return linked.place = rest, linked;
        linked.file = beside;
    }
    return linked;
}

namespace {

// The same for a file in another folder.
DString LinkFrom(const TStringNomFitx& to, const DString& link, const TStringNomFitx& from) {
    if (!IsFileReference(link.View())) return link;
    const LinkedFile linked = FindLinkedFile(link, from);
    if (!linked.isThere) return link;
    // When /trips/a/x.gpx is written as /trips/b/x.gpx, "photos/hut.jpg" becomes
    // "../a/photos/hut.jpg". Where no relative path exists, as between two drives, the result is
    // empty and the link stays as it is.
    const std::filesystem::path folder = std::filesystem::path(to.c_str()).parent_path().lexically_normal();
    DString moved =
        std::filesystem::path(linked.file.c_str()).lexically_normal().lexically_relative(folder).c_str();
    if (!moved.strlen()) return link;
    // Encoded before the place is added, so that its '#' or '?' keeps its meaning.
    if (link.strchr('%') >= 0) moved.Codifica_String_url(true, true);
    if (!IsFileReference(moved.View())) moved = DString("./") << moved;
    return moved << linked.place;
}

}  // namespace

MovedLinks::MovedLinks(TElementoGPS& element, const TStringNomFitx& file) : from_(element.nombre), to_(file) {
    Add(element);
}

MovedLinks::~MovedLinks() {
    const std::lock_guard change(ShownData);
    for (const auto& [holder, address, text] : former_)
        if (auto* waypoint = dynamic_cast<TBaliza*>(holder)) {
            waypoint->SetSubString(TBaliza::Url, address);
            waypoint->SetSubString(TBaliza::LinkText, text);
        } else {
            static_cast<TVolGPS*>(holder)->enlace = address;
        }
}

void MovedLinks::Add(TElementoGPS& element) {
    if (!from_.Path_Absoluto() || !to_.Path_Absoluto() || from_.Obten_Carpeta() == to_.Obten_Carpeta())
        return;
    if (auto* list = dynamic_cast<TBalizasBase*>(&element))
        for (TBaliza& waypoint : *list) Move(waypoint);
    auto* const track = dynamic_cast<TVolGPS*>(&element);
    if (!track) return;
    Move(*track);
    for (const TPuntVol& point : track->puntos)
        if (const TBaliza* waypoint = StoredWaypoint(point)) Move(const_cast<TBaliza&>(*waypoint));
}

void MovedLinks::Move(TElementoGPS& holder) {
    auto* const waypoint = dynamic_cast<TBaliza*>(&holder);
    const DString link = waypoint ? DString(waypoint->GetURL()) : static_cast<TVolGPS&>(holder).enlace;
    const DString moved = link.strlen() ? LinkFrom(to_, link, from_) : link;
    if (moved == link) return;
    const DString text = waypoint ? waypoint->GetSubString(TBaliza::LinkText) : "";
    // Taken only now, since LinkFrom searches the disk and would hold the lock meanwhile.
    const std::lock_guard change(ShownData);
    former_.push_back({&holder, link, text});
    if (waypoint) {
        waypoint->SetSubString(TBaliza::Url, moved);
        // Set again after the address, so that the text stays the same whatever a new address does
        // to it.
        waypoint->SetSubString(TBaliza::LinkText, text);
    } else {
        static_cast<TVolGPS&>(holder).enlace = moved;
    }
}

/*
 * Follows waypoints that move from one file to another until the files on the disk agree, so that
 * none is lost when only one of them is saved. Cut remembers what leaves, and Arrived enters the
 * move in moved_ with a copy of the waypoint; byNumber_ finds that entry by element number. Settle
 * ends the moves that are saved and gives the copy back to the old file where the new one is gone.
 * Keep and TakeUp carry open moves over to another run through a text file.
 */
#include "view/files/MovedWaypoints.h"

#include <map>
#include <ranges>

#include "elements/EachOf.h"
#include "files/folders/TFitxUtils.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "view/TVisor_VarnoGPS.h"
#include "waypoints/TBalizas.h"

static TBalizas* SavesItself(TElementoGPS* file) {
    return file && file->bits.autoguardar ? dynamic_cast<TBalizas*>(file) : nullptr;
}

static TBalizas* AsList(TElementoGPS* file) { return dynamic_cast<TBalizas*>(file); }

static std::unique_ptr<TBaliza> CopyOf(const TBaliza& waypoint) {
    auto copy = std::make_unique<TBaliza>();
    *copy = waypoint;
    return copy;
}

MovedWaypoints::MovedWaypoints(TVisor_VarnoGPS& view) : view_(view) {}
MovedWaypoints::~MovedWaypoints() = default;

// To be made while the element still has its parent, as its file and list are read from there. For
// anything but a waypoint `waypoint` stays null, and Arrived then does nothing.
MovedWaypoints::Leaving::Leaving(TElementoGPS& e) {
    const auto* const itself = dynamic_cast<const TBaliza*>(&e);
    if (!itself) return;
    file = e.GetPersistentElem(), list = e.GetPadre(), present = &e;
    number = NumberOfElement(&e);
    waypoint = CopyOf(*itself);
}

void MovedWaypoints::Arrived(const Leaving& from, TElementoGPS& as) {
    TElementoGPS *const former = from.file, *const place = as.GetPersistentElem();
    if (!from.waypoint || !place) return;
    if (!byNumber_.contains(from.number)) {
        // Coming from a file that doesn't save itself into one that does, the latter becomes the
        // own file, so the entry starts with the waypoint at home. Otherwise the former file is
        // the own one, if it is a waypoint list. A move within one file needs no entry.
        TElementoGPS* const own = !SavesItself(former) && SavesItself(place) ? place : AsList(former);
        if (!own || former == place) return;
        Add({own, place, nullptr, {from.number}});
    }
    const size_t known = byNumber_[from.number];
    Moved& moved = moved_[known];
    moved.place = place;
    // Moved from A to B and on to C, the entry keeps A as its own file and the copy as it left A;
    // only `place` becomes C. Leaving A once more renews the copy.
    if (!moved.waypoint || former == moved.own) moved.waypoint = CopyOf(*from.waypoint);
    if (dynamic_cast<TBaliza*>(&as) && byNumber_.emplace(NumberOfElement(&as), known).second)
        moved.numbers.push_back(NumberOfElement(&as));
    // It may have been saved without it since it was cut.
    if (SavesItself(moved.own) && !moved.own->Modificado()) moved.own->TeModifique();
}

// The order of OneByOne gives the positions that Pasted and Refused get as `which`.
void MovedWaypoints::Cut(TElementoGPS& e) {
    cut_.clear();
    for (TElementoGPS* one : OneByOne(e)) cut_.emplace_back(*one);
}

void MovedWaypoints::Pasted(size_t which, TElementoGPS& as) {
    if (which >= cut_.size()) return;
    Arrived(cut_[which], as);
    cut_[which].present = &as;
}

// The list from which a cut waypoint came, so that it can go back there; null if it is open
// somewhere or that list is gone.
TElementoGPS* MovedWaypoints::Refused(size_t which) const {
    const auto isOpen = [this](const TElementoGPS* e) { return e && e->padre && view_.Verifica_Objeto(e); };
    if (which >= cut_.size() || isOpen(cut_[which].present)) return nullptr;
    TElementoGPS* const list = cut_[which].list;
    return list && view_.Verifica_Objeto(list) ? list : nullptr;
}

void MovedWaypoints::Copied() { cut_.clear(); }

void MovedWaypoints::Add(Moved moved) {
    // The index that the entry is about to get, so this goes before push_back.
    for (const ElementNumber number : moved.numbers) byNumber_[number] = moved_.size();
    moved_.push_back(std::move(moved));
}

// Three lines for each waypoint away from a file that saves itself: the old file, the new one, and
// longitude and latitude.
void MovedWaypoints::Keep(const TStringNomFitx& list) const {
    RecordText text;
    for (const Moved& moved : moved_) {
        if (!moved.IsAway() || !SavesItself(moved.own)) continue;
        text << moved.own->nombre.View() << "\n" << moved.place->nombre.View() << "\n";
        text << DString()
                    .Dsprintf("%.7f %.7f", moved.waypoint->Coord.Lon(), moved.waypoint->Coord.Lat())
                    .View()
             << "\n";
    }
    DString ignored;
    if (!moved_.empty())
        SaveFile(list, kWritePlainText, ignored, [&](TFicheroZKV& file) { return text.WriteTo(file); });
}

// The file has them as its last ones.
static int LastAt(const TBalizasBase& file, const DString& place) {
    // About a metre of latitude, which allows for files that round: 2.1234567 in the list matches
    // 2.123457 in the file.
    constexpr double kNear = 0.00001;  // degrees
    double lon = 0, lat = 0;
    if (sscanf(place, "%lf %lf", &lon, &lat) != 2) return -1;
    for (int i = file.Numero() - 1; i >= 0; i--)
        if (std::abs(file[i].Coord.Lon() - lon) < kNear && std::abs(file[i].Coord.Lat() - lat) < kNear)
            return i;
    return -1;
}

void MovedWaypoints::TakeUp(const TStringNomFitx& list) {
    TFicheroZKV file;
    if (!file.Abre(list, kReadText)) return;
    for (DString from, into, place;
         file.get_linea_CR(from) && file.get_linea_CR(into) && file.get_linea_CR(place);) {
        TBalizas* const old = SavesItself(view_.Busca_Elemento_GPS_nom(from));
        TElementoGPS* const present = view_.Busca_Elemento_GPS_nom(into);
        // Without unsaved changes in the new file there is nothing left to follow, and the old one
        // keeps its waypoint.
        if (!old || !present || !present->Modificado()) continue;
        auto waypoint = old->Take(LastAt(*old, place));
        if (!waypoint) continue;
        std::vector<ElementNumber> numbers;
        // Element numbers aren't in the list, so the waypoint is found again by its place in each
        // list of the new file.
        for (TElementoGPS* part : OneByOne(*present))
            if (auto* const list = dynamic_cast<TBalizasBase*>(part))
                if (const int i = LastAt(*list, place); i >= 0)
                    numbers.push_back(NumberOfElement(&(*list)[i]));
        Add({old, present, std::move(waypoint), std::move(numbers)});
    }
    file.CierraEx();
    TFitxUtils::Delete_File(list);
    view_.Modificado_Objetos(false, nullptr);
}

// The copies stand outside the document, so they have to be converted along with it, or they would
// return in the old datum. Each entry of moved_ has a copy here.
void MovedWaypoints::Cambia_Datums_Todo(int from, int to) {
    for (const Leaving& cut : cut_)
        if (cut.waypoint) cut.waypoint->Cambia_Datums_Todo(from, to);
    for (const Moved& moved : moved_) moved.waypoint->Cambia_Datums_Todo(from, to);
}

// What was taken out has no parent; to ask the view for each of thousands in a closed file would take
// seconds.
bool MovedWaypoints::Locate(Moved& moved) {
    const bool isOpen = view_.Verifica_Objeto(moved.place);
    // The newest number first, as the last paste tells where the waypoint is now.
    for (const ElementNumber number : std::views::reverse(moved.numbers)) {
        const TElementoGPS* const e = NumberedElement(number);
        TElementoGPS* const file = e && e->padre ? e->GetPersistentElem() : nullptr;
        if (file && (isOpen || file != moved.place) && view_.Verifica_Objeto(e))
            return moved.place = file, true;
    }
    return isOpen;
}

void MovedWaypoints::Settle() { Settle(false); }
void MovedWaypoints::GivenUp() { Settle(true); }

// A move stays while its new file is open with unsaved changes, or the waypoint is back home. If
// the new file is saved, an old one that saves itself is marked as changed, to be written without
// it. If the new one is closed, the copy returns; to an old file that doesn't save itself only
// with `givenUp`.
void MovedWaypoints::Settle(bool givenUp) {
    if (held_) return;
    // With those that are back. Afterwards, as each change costs their index.
    std::map<TBalizas*, std::vector<std::unique_ptr<TBaliza>>> changed;
    // The indexes in it point into moved_, which is emptied next; Add builds up both again.
    byNumber_.clear();
    for (Moved& moved : std::exchange(moved_, {})) {
        TBalizas* const own = AsList(moved.own);
        if (!own || !view_.Verifica_Objeto(own)) continue;  // that file is closed, and has it on the disk
        const bool isOpen = Locate(moved);
        if (isOpen && (moved.place == own || moved.place->Modificado())) {
            Add(std::move(moved));
            continue;
        }
        // A list may also go as a whole into another one.
        if (!SavesItself(own) && (isOpen || !givenUp)) continue;
        // Makes an entry even if nothing returns, so that the file is marked as changed below.
        auto& returned = changed[own];
        if (!isOpen) returned.push_back(std::move(moved.waypoint));
    }
    for (auto& [own, returned] : changed) {
        for (auto& waypoint : returned) own->Anyade(*waypoint.release(), -1, false);
        own->TeModifique();
        view_.Modificado_Objetos(false, own);
    }
}

// Settle goes first and drops moves whose files are closed, as `isGivenUp` gets both files by
// reference.
void MovedWaypoints::ReturnThose(const GivenUpFor& isGivenUp) {
    Settle();
    byNumber_.clear();
    for (Moved& moved : std::exchange(moved_, {}))
        if (moved.IsAway() && !SavesItself(moved.own) && isGivenUp(*moved.place, *moved.own))
            AsList(moved.own)->Anyade(*moved.waypoint.release(), -1, false), moved.own->TeModifique();
        else
            Add(std::move(moved));
}

// While it lives, the old files that save themselves hold a copy of what was moved away, so that
// saving them then writes it. An inner one finds held_ set and adds nothing. `only` limits it to
// one file; null means all.
MovedWaypoints::InOldFiles::InOldFiles(MovedWaypoints& moved, const TElementoGPS* only)
    : moved_(moved), first_(!moved.held_) {
    moved.Settle();
    moved.held_ = true;
    for (const Moved& entry : moved.moved_) {
        if (!first_ || !entry.IsAway() || !SavesItself(entry.own) || (only && only != entry.own)) continue;
        auto waypoint = CopyOf(*entry.waypoint);
        added_.emplace_back(entry.own, waypoint.get());
        static_cast<TBalizas&>(*entry.own).Anyade(*waypoint.release(), -1, false);
    }
}

// Takes the copies out again by their pointers, and passes over a file that is gone. Only the
// outermost one lets go of held_, and settles what had to wait.
MovedWaypoints::InOldFiles::~InOldFiles() {
    for (const auto& [file, waypoint] : added_)
        if (auto* const list = dynamic_cast<TBalizas*>(static_cast<TElementoGPS*>(file)))
            list->Take(list->Busca(waypoint));
    if (!first_) return;
    moved_.held_ = false;
    moved_.Settle();
}

#include "view/files/MovedWaypoints.h"

#include <algorithm>
#include <set>
#include <tuple>

#include "elements/EachOf.h"
#include "files/folders/TFitxUtils.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "view/TVisor_VarnoGPS.h"
#include "waypoints/TBalizas.h"

static TBalizas* SavesItself(TElementoGPS* file) {
    return file && file->bits.autoguardar ? dynamic_cast<TBalizas*>(file) : nullptr;
}

static bool IsSame(const TBaliza& a, const TBaliza& b) { return a.Coord == b.Coord && a == b; }

static bool Holds(TElementoGPS* file, const TBaliza& waypoint) {
    if (const auto* const list = dynamic_cast<const TBalizas*>(file)) {
        constexpr double kNear = 0.00001;  // degrees
        const double lon = waypoint.Coord.Lon(), lat = waypoint.Coord.Lat();
        const auto near = list->WaypointsIn(lon - kNear, lat - kNear, lon + kNear, lat + kNear, false);
        return std::ranges::any_of(near, [&](const TBaliza* other) { return IsSame(*other, waypoint); });
    }
    if (!file || file->Tipo() != OBJ_ElementSet) return false;
    VectorP<TElementoGPS> members(10, 10, false);
    file->ObtenHijos_Adv(members, nullptr);
    for (TElementoGPS& member : members)
        if (Holds(&member, waypoint)) return true;
    return false;
}

static std::unique_ptr<TBaliza> CopyOf(const TBaliza& waypoint) {
    auto copy = std::make_unique<TBaliza>();
    *copy = waypoint;
    return copy;
}

MovedWaypoints::MovedWaypoints(TVisor_VarnoGPS& view) : view_(view) {}
MovedWaypoints::~MovedWaypoints() = default;

void MovedWaypoints::Note(const TBaliza& waypoint, TElementoGPS* from, TElementoGPS* into, int cutNumber) {
    if (!SavesItself(from) && from) from = from->GetPersistentElem();
    if (!from || !into || from == into) return;
    const auto add = [&](TElementoGPS* old, TElementoGPS* present, bool isBack) {
        moved_.push_back({old, present, CopyOf(waypoint), cutNumber, isBack});
    };
    if (SavesItself(from)) return add(from, into, false);
    if (SavesItself(into)) return add(into, from, true);
    const auto movesOn = std::ranges::find_if(
        moved_, [&](const Moved& moved) { return IsSame(*moved.waypoint, waypoint) && moved.into == from; });
    if (movesOn == moved_.end()) return;
    movesOn->isBack = true;
    add(movesOn->from, into, false);
}

void MovedWaypoints::Cut(TElementoGPS& e) {
    cut_.clear();
    cutNumber_++;
    for (TElementoGPS* one : EachOf(e))
        if (const auto* const waypoint = dynamic_cast<const TBaliza*>(one))
            cut_.push_back({one->GetPadre(), nullptr, CopyOf(*waypoint)});
}

void MovedWaypoints::Copied() { cut_.clear(); }

void MovedWaypoints::Pasted(TElementoGPS& into) {
    if (cut_.empty()) return;
    // Pasted again, as after a wrong file, they are where they came last.
    std::erase_if(moved_, [this](const Moved& moved) { return moved.cutNumber == cutNumber_; });
    const size_t before = moved_.size();
    for (const Moved& cut : cut_) Note(*cut.waypoint, cut.from, into.GetPersistentElem(), cutNumber_);
    for (size_t i = before; i < moved_.size(); i++)
        moved_[i].from->TeModifique();  // it may have been saved without them since they were cut
}

void MovedWaypoints::Dragged(const TElementoGPS& e, TElementoGPS& from, TElementoGPS& into) {
    if (const auto* const waypoint = dynamic_cast<const TBaliza*>(&e))
        Note(*waypoint, &from, into.GetPersistentElem(), 0);
}

void MovedWaypoints::Keep(const TStringNomFitx& list) const {
    RecordText text;
    for (const Moved& moved : moved_) {
        if (!moved.from || !moved.into || moved.isBack) continue;
        text << moved.from->nombre.View() << "\n" << moved.into->nombre.View() << "\n";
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
static int LastAt(const TBalizas& file, const DString& place) {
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
        if (!old || !present || !present->Modificado()) continue;
        if (auto waypoint = old->Take(LastAt(*old, place)))
            moved_.push_back({old, present, std::move(waypoint)});
    }
    file.CierraEx();
    TFitxUtils::Delete_File(list);
    view_.Modificado_Objetos(false, nullptr);
}

void MovedWaypoints::Cambia_Datums_Todo(int from, int to) {
    for (const auto* list : {&cut_, &moved_})
        for (const Moved& moved : *list) moved.waypoint->Cambia_Datums_Todo(from, to);
}

void MovedWaypoints::Settle() {
    if (held_) return;
    std::set<std::tuple<const TElementoGPS*, double, double, std::string>> away;
    std::set<TBalizas*> changed;  // afterwards, as each change costs their index
    std::vector<std::pair<TBalizas*, std::unique_ptr<TBaliza>>> returned;
    std::erase_if(moved_, [&](Moved& moved) {
        TBalizas* const from = SavesItself(moved.from);
        if (!from || !view_.Verifica_Objeto(from))
            return true;  // that file is closed, and has it on the disk
        const TBaliza& waypoint = *moved.waypoint;
        TElementoGPS* const into = view_.Verifica_Objeto(moved.into) ? moved.into : nullptr;
        // Once it was back, it is only away again where undo has put it there: else somebody has deleted it.
        moved.isBack =
            Holds(from, waypoint) || (moved.isBack && !Holds(into, waypoint)) ||
            !away.emplace(from, waypoint.Coord.Lon(), waypoint.Coord.Lat(), waypoint.nombre.View()).second;
        if (moved.isBack || (into && into->Modificado())) return false;
        changed.insert(from);
        if (!into) returned.emplace_back(from, std::move(moved.waypoint));
        return true;
    });
    for (auto& [from, waypoint] : returned) from->Anyade(*waypoint.release());
    for (TBalizas* const from : changed) {
        from->TeModifique();
        view_.Modificado_Objetos(false, from);
    }
}

MovedWaypoints::InOldFiles::InOldFiles(MovedWaypoints& moved, const TElementoGPS* only)
    : moved_(moved), first_(!moved.held_) {
    moved.Settle();
    moved.held_ = true;
    for (const Moved& entry : moved.moved_) {
        if (!first_ || entry.isBack || (only && only != entry.from)) continue;
        auto waypoint = CopyOf(*entry.waypoint);
        added_.emplace_back(entry.from, waypoint.get());
        static_cast<TBalizas&>(*entry.from).Anyade(*waypoint.release(), -1, false);
    }
}

MovedWaypoints::InOldFiles::~InOldFiles() {
    for (const auto& [file, waypoint] : added_)
        if (auto* const list = dynamic_cast<TBalizas*>(static_cast<TElementoGPS*>(file)))
            list->Take(list->Busca(waypoint));
    if (!first_) return;
    moved_.held_ = false;
    moved_.Settle();
}

/*
 * Takes up a navigation that was still marked as running in the settings when the program last
 * ended. The mark is parsed into an Interrupted, which tells the file, the member and the
 * waypoint; Reopen finds or opens that file, with changes that were never saved, and GoOn starts
 * the guidance from it. Without a file the newest former destination is used. The user is asked
 * first, but unsaved work is brought back before the question, whatever the answer.
 */
#include "view/navigation/InterruptedNavigation.h"

#include "document/collections/TConjuntoElemsGPS.h"
#include "elements/filetypes/FileTypes.h"
#include "elements/lifetime/RefElemento.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/FileStamps.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileReading.h"
#include "geocoding/TListaGeoCodes.h"
#include "navigation/GuidanceMark.h"
#include "view/Messages.h"
#include "view/commands/Edits.h"
#include "view/files/UnsavedChanges.h"
#include "view/navigation/Guidance.h"
#include "view/navigation/LiveParts.h"
#include "waypoints/TBalizas.h"

namespace {

// What the fleet has written down: "N>W>" or "N>T>", the file, and ">" with a waypoint's name.
// Anything else: the newest of the former destinations.
struct Interrupted {
    explicit Interrupted(std::string text) {
        if (!text.starts_with("N>")) return;
        alongLine = text.starts_with("N>T>");
        // Both prefixes are four characters long, so one size serves. "N>T>a.trk>Hill" leaves the
        // file "a.trk" and the waypoint "Hill"; without a second ">" the waypoint stays empty.
        text.erase(0, std::string_view("N>W>").size());
        const size_t end = text.find('>');
        file = text.substr(0, end).c_str();
        if (end != text.npos) waypoint = text.substr(end + 1).c_str();
        Config->GetValorStr("TiempoReal", "IsRoutingNow_Member", member);
        // From "3>North" atoi takes 3, stopping at the ">", and the next line keeps "North".
        place = std::atoi(member);
        member = member.SubString(member.strstr(">") + 1);
    }

    // Of its file, unless that holds nothing else.
    TElementoGPS* MemberOf(TElementoGPS* opened) const {
        auto* const set = dynamic_cast<TConjuntoElemsGPS*>(opened);
        // An element that isn't a set is itself the member; a null one comes back as null.
        if (!set) return opened;
        const auto isIt = [&](TElementoGPS* e) { return e && e->nombre == member; };
        // The old place is tried first, so that of several members with the same name the right
        // one is found.
        if (isIt(set->ElemN(place))) return set->ElemN(place);
        for (int i = 0; i < set->Numero(); i++)  // another program has saved it since
            if (isIt(set->ElemN(i))) return set->ElemN(i);
        return nullptr;
    }

    TStringNomFitx file;
    DString waypoint, member;
    int place = 0;
    bool alongLine = false;
};

bool IsNamed(TBaliza& waypoint, const DString& wanted) {
    DString name;
    waypoint.Nom__Elemento(name);
    return name == wanted;
}

int IndexOf(TBalizasBase& waypoints, const DString& wanted) {
    for (int i = 0; i < waypoints.Numero(); i++)
        if (IsNamed(waypoints[i], wanted)) return i;
    return -1;
}

// Of the line's waypoint that was ahead.
int IndexAhead(TBalizasBase& waypoints, const DString& name) {
    DString number;
    Config->GetValorStr("TiempoReal", "IsRoutingNow_Waypoint", number);
    // The number counts only if the waypoint there still bears the name. Otherwise the first one
    // of that name is taken, or -1 if there is none.
    const int index = std::atoi(number);
    return waypoints.Existe(index) && IsNamed(waypoints[index], name) ? index : IndexOf(waypoints, name);
}

TElementoGPS* OpenFile(TVisor_VarnoGPS& view, const TStringNomFitx& name, const char* options = nullptr) {
    // A file that is open already is used as it is, not opened a second time.
    TElementoGPS* const open = view.Busca_Elemento_GPS_nom(name);
    return open ? open : view.Abre_Archivo(name, nullptr, options);
}

// The file of a line with changes that were never saved; "": it had none. A new set may be back by itself.
TStringNomFitx ChangedFile(TVisor_VarnoGPS& view, const Interrupted& was) {
    DString text;
    Config->GetValorStr("TiempoReal", "IsRoutingNow_ChangedFile", text);
    const TStringNomFitx changed = text;
    const bool exists =
        was.alongLine && text.strlen() &&
        (TFitxUtils::Verifica_Existencia_Archivo(changed) || view.Busca_Elemento_GPS_nom(changed));
    return exists ? changed : TStringNomFitx();
}

bool WasNeverSaved(const TStringNomFitx& file) {
    // The same file name, put into the settings folder: if that gives the same path, the file lies
    // there and not in a folder of the user's.
    TStringNomFitx besideSettings = file.nom_fitx_ext();
    besideSettings.Set_Path_AppData();
    return file == besideSettings;
}

TElementoGPS* ReopenChanged(TVisor_VarnoGPS& view, const TStringNomFitx& changed, const Interrupted& was) {
    TElementoGPS* const open = view.Busca_Elemento_GPS_nom(changed);
    // A set that is open with changes of its own may be used as it stands, and nothing is read
    // over it.
    if (open && open->Modificado() && !IsNewerThanCopy(view, *open, was.file)) return was.MemberOf(open);
    // Lives until the function returns, so it covers both the opening and the taking over of the
    // changes.
    const TUndoEditElementoGPS::Unnoticed unnoticed(view.Datos().undo);
    TElementoGPS* const file = was.MemberOf(OpenFile(view, changed, "/passive"));
    if (!file) return nullptr;
    TakeChangesFrom(view, *file, was.file);
    DString stamp;
    Config->GetValorStr("TiempoReal", "IsRoutingNow_ChangedFileStamp", stamp);
    FileStamps::Recall(changed, stamp);
    return file;
}

TElementoGPS* Reopen(TVisor_VarnoGPS& view, const Interrupted& was) {
    const TStringNomFitx changed = ChangedFile(view, was);
    TElementoGPS* file = changed.strlen() ? ReopenChanged(view, changed, was) : nullptr;
    // Also the way out if the changed file couldn't be opened or no longer holds the member.
    if (!file) file = was.MemberOf(OpenFile(view, was.file));
    if (file && WasNeverSaved(file->nombre)) {
        TStringNomFitx name = file->nombre;
        // Out of the settings folder it gets an unused name among the user's routes or tracks, and
        // is marked as new and modified so that it counts as unsaved.
        name.Set_Path(file->Tipo() == OBJ_Route ? Config->GetDirRutas() : Config->GetDirVuelos());
        file->nombre = UnusedName(view, name);
        file->bits.nuevo = true;
        file->TeModifique();
    }
    return file;
}

void GoOn(TVisor_VarnoGPS& view, const Interrupted& was, TElementoGPS* file) {
    if (TTrackRutaBase* line = view.Datos().Busca_TrackRuta(file)) {
        // Only a waypoint after the first is taken as the one ahead. With 4 he resumes at 4; with
        // 0 or -1 the start is found from where he is, and `resumes` stays false.
        const int ahead = IndexAhead(*line->waypoint_holder, was.waypoint);
        Ini_Navegacion_Ruta(view, *line, ahead > 0 ? ahead : kWhereOneIs);
        if (Mobile* mobile = SelectedMobile(view)) mobile->resumes = ahead > 0;
    } else if (TBalizas* waypoints = view.Datos().Busca_Balizas(file)) {
        // If the waypoint is no longer in the file, no navigation starts.
        if (const int index = IndexOf(*waypoints, was.waypoint); index >= 0)
            Moving_Map_Goto_Waypoint(view, (*waypoints)[index]);
    }
}

}  // namespace

void ContinueInterruptedNavigation(TVisor_VarnoGPS& view) {
    const DString text = Config->TiempoReal.IsRoutingNow;
    if (!text.strlen() || GuidanceMark::IsElsewhere()) return;
    // `text` holds a copy by now. Cleared before any file is opened, so that a failure there isn't
    // met again at each start.
    Config->TiempoReal.IsRoutingNow = "";
    const Interrupted was(text.c_str());
    const bool inFile = was.file.strlen();
    const TGeoCode* const last = inFile ? nullptr : Fleet(view).GetUltimaHistorics();
    if (inFile ? !TFitxUtils::Verifica_Existencia_Archivo(was.file) : !last) return;

    DString name = !was.alongLine        ? was.waypoint
                   : was.member.strlen() ? was.member
                                         : DString(was.file.nom_fitx_sinext());
    if (last) last->A_StrCurt(name);
    // The last resort for the question, when neither a waypoint, a member nor an address has given
    // a name.
    if (!name.strlen()) name = was.file.nom_fitx_ext();
    // What was never saved comes back in any case, and before the question: the program may end there.
    RefElemento file;
    if (inFile && (ChangedFile(view, was).strlen() || WasNeverSaved(was.file))) file = Reopen(view, was);
    // "The program ended while it was guiding you. Go on to this destination?"
    if (!AskYesNo(DString(PtrIdiomaDef->MovingMap[22212]) << "\r\n" << name)) return;
    // Only for a file that didn't have to come back before the question.
    if (inFile && !file) file = Reopen(view, was);
    if (inFile) return GoOn(view, was, file);
    // Copied, since starting a navigation may change the list of former destinations into which
    // `last` points.
    const TGeoCode destination = *last;
    Moving_Map_Goto_Geocode(view, destination);
}

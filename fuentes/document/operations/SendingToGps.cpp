// Sends the open waypoints, routes or tracks to the GPS.
#include "document/operations/SendingToGps.h"

#include "base/MessageBoxCodes.h"
#include "devices/DeviceOrders.h"
#include "devices/TProtocolos.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecRutas.h"
#include "document/collections/TVecVuelos.h"
#include "document/operations/RouteLine.h"
#include "elements/EachOf.h"
#include "files/translations/TIdiomaDef.h"
#include "tracks/TVolGPS.h"
#include "tracks/TrackCache.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Of several the user is asked; when he declines, he learns how to send one.
bool MaySendAll(TDatos_VarnoGPS& document, int count, const char* question, const char* advice) {
    if (count < 2) return count == 1;
    const char* title = PtrIdiomaDef->ProgramName();
    const int answer = document.MessageBoxGPS(question, title, MB_YesNoCancel | MB_Question);
    if (answer == ANSWER_No) document.MessageBoxGPS(advice, title, MB_Information);
    return answer == ANSWER_Yes;
}

void TellSent(TDatos_VarnoGPS& document, const std::vector<TElementoGPS*>& files) {
    DString names, text = PtrIdiomaDef->Comunicaciones[22135];  // "Sent to the GPS: %s"
    for (const TElementoGPS* file : files) {
        names.AddCommaSical(", ");
        names << file->nombre.nom_fitx_ext();
    }
    text.Sustituye("%s", names);
    document.MessageBoxGPS(text, PtrIdiomaDef->ProgramName(), MB_Information);
}

// Those of a kind that are selected, that a selected file holds, or that hold what is selected.
std::vector<TElementoGPS*> Chosen(TElementoGPS* selected, TTipoObjetoGPS kind) {
    std::vector<TElementoGPS*> chosen;
    for (TElementoGPS* one : selected ? OneByOne(*selected) : std::vector<TElementoGPS*>())
        if (TElementoGPS* const whole = one->GetPadreTipo(kind); whole && !std::ranges::count(chosen, whole))
            chosen.push_back(whole);
    return chosen;
}

}  // namespace

std::vector<const TBaliza*> WaypointsIn(TElementoGPS* file) {
    VectorP<TElementoGPS> lists(1, 1, false);
    if (auto* const set = dynamic_cast<TConjuntoElemsGPS*>(file))
        set->GetElementosTipo(OBJ_WaypointFile, lists), set->GetElementosTipo(OBJ_Track, lists);
    else if (file)
        lists.Anyade(*file);
    std::vector<const TBaliza*> waypoints;
    for (const TElementoGPS& list : lists) {
        const auto* const track = dynamic_cast<const TVolGPS*>(&list);
        const auto isFlag = [&](int point) {
            return track->puntos.Existe(point) && IsEndMark(track->puntos[point]);
        };
        for (const TBaliza& waypoint : static_cast<const TBalizasBase&>(list))
            if (!track || !isFlag(waypoint.Codigo)) waypoints.push_back(&waypoint);
    }
    return waypoints;
}

std::vector<FileWithWaypoints> FilesWithWaypoints(TDatos_VarnoGPS& document) {
    std::vector<FileWithWaypoints> files;
    const auto add = [&](TElementoGPS& list) {
        const std::vector<const TBaliza*> waypoints = WaypointsIn(&list);
        if (waypoints.empty()) return;
        TElementoGPS* const file = IsMemberOfSet(list) ? list.GetPersistentElem() : &list;
        auto known = std::ranges::find(files, file, &FileWithWaypoints::file);
        if (known == files.end()) known = files.insert(known, {file, {}});
        known->waypoints.insert(known->waypoints.end(), waypoints.begin(), waypoints.end());
    };
    document.Balizas().ForEach(add), document.Tracks().ForEach(add);
    return files;
}

void TDatos_VarnoGPS::Enviar_Balizas() {
    const std::vector<FileWithWaypoints> files = FilesWithWaypoints(*this);
    const auto& texts = PtrIdiomaDef->Comunicaciones;
    if (files.empty())  // "There are no waypoints"
        return void(MessageBoxGPS(PtrIdiomaDef->Balizas[1], PtrIdiomaDef->ProgramName(), MB_Error));
    // "Several files have waypoints. Send them all...", "To send one file, select it first."
    if (!MaySendAll(*this, int(files.size()), texts[22133], texts[22134])) return;
    TProtocolos::Sending sending;
    std::vector<TElementoGPS*> sent;
    for (const FileWithWaypoints& one : files) {  // each under its name, by which the GPS knows it again
        TBalizas waypoints;
        for (const TBaliza* waypoint : one.waypoints) waypoints.Anyade() = *waypoint;
        waypoints.nombre = one.file->nombre;
        if (!Protocolo.Enviar_Balizas(waypoints)) return;
        sent.push_back(one.file);
    }
    if (sending.End()) TellSent(*this, sent);
}

// A receiver takes only the waypoints of a route, whatever it is connected by.
bool TDatos_VarnoGPS::Envia_Ruta_GPS(const TRuta& route) {
    const auto send = [&] {
        TRuta numbered;  // on a device, routes of one number replace each other
        numbered = route;
        for (int i = 0; numbered.number < 0 && i < Rutas().Numero(); i++)
            if (Rutas().ElemN(i) == &route) numbered.number = i + 1;
        return Protocolo.Enviar_Ruta(numbered);
    };
    if (!HasPaths(route)) return send();
    const bool takesTracks = Protocolo.Admits(ORDER_SendTracks);
    const auto& texts = PtrIdiomaDef->Comunicaciones;
    // "In the GPS, straight lines would join the..."
    DString question = texts[22115];
    question.Sustituye("%s", route.nombre.nom_fitx_sinext());
    // "Send it as a track, which keeps the way?", "Send it all the same?"
    question << " " << texts[takesTracks ? 22116 : 22117];
    const int answer = MessageBoxGPS(question, PtrIdiomaDef->ProgramName(),
                                     (takesTracks ? MB_YesNoCancel : MB_YesNo) | MB_Question);
    if (answer == (takesTracks ? ANSWER_No : ANSWER_Yes)) return send();
    if (answer != ANSWER_Yes) return false;
    TRuta way;
    way = route;
    TVolGPS track;
    Convierte_Ruta_a_Track(way, track);
    VectorP<TVolGPS> tracks(1, 1, false);
    tracks.Anyade(track);
    return Protocolo.Envia_Vuelos(tracks);
}

void TDatos_VarnoGPS::Enviar_Rutas(TElementoGPS* selected) {
    std::vector<TElementoGPS*> routes = Chosen(selected, OBJ_Route);
    if (routes.empty()) {
        // "Several routes are open. Send them all to...", "To send one route, select it first."
        if (!MaySendAll(*this, Rutas().Numero(), PtrIdiomaDef->Comunicaciones[14],
                        PtrIdiomaDef->Comunicaciones[15]))
            return;
        for (int i = 0; i < Rutas().Numero(); i++) routes.push_back(Rutas().ElemN(i));
    }
    TProtocolos::Sending sending;
    for (const TElementoGPS* route : routes)
        if (!Envia_Ruta_GPS(dynamic_cast<const TRuta&>(*route))) return;
    if (sending.End()) TellSent(*this, routes);
}

void TDatos_VarnoGPS::Enviar_Tracks(TElementoGPS* selected) {
    std::vector<TElementoGPS*> chosen = Chosen(selected, OBJ_Track);
    VectorP<TVolGPS> tracks(10, 10, false);
    for (TElementoGPS* track : chosen) tracks.Anyade(dynamic_cast<TVolGPS&>(*track));
    if (chosen.empty()) {
        ObtenTodosElems_Trk(tracks);
        // "Several tracks are open. Send them all to...", "To send one track, select it first."
        if (!MaySendAll(*this, tracks.Numero(), PtrIdiomaDef->Comunicaciones[45],
                        PtrIdiomaDef->Comunicaciones[46]))
            return;
        for (TVolGPS& track : tracks) chosen.push_back(&track);
    }
    if (Protocolo.Envia_Vuelos(tracks)) TellSent(*this, chosen);
}

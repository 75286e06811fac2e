// The document's share of the moving map: the track that it records, and the clock of what is played.
#include "base/TRegistroUsuario.h"
#include "devices/TProtocolos.h"
#include "document/KeepAside.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "files/folders/FreeNames.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/FileStamps.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/fleet/TControlFlota.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/WrittenPoints.h"
#include "vectormaps/TMapaVectorialBase.h"

namespace {

void DescribeRecorder(TVolGPS& track) {
    const auto& live = Config->TiempoReal;
    track.ancho_metros = live.Espesor_m_Track_MovingMap;
    track.ancho = live.Espesor__Track_Movingmap;
    track.bits.visible = live.Show_Current_Track_In_Map;
    DString version, login, machine;
    GetSWVersion(version);
    version.Elimina_Frase("_Version__");
    Registro.GetDatosLogin(login, machine);
    track.Set_Datos_GPS("VarnoGPS WX", version, machine, "", "");
    constexpr int kIgcFormat = 2;
    if (Config->Tracks.DefaultTrackFormat == kIgcFormat) track.Firma_Vuelo_VarnoGPS();
}

}  // namespace

TVolGPS* TDatos_VarnoGPS::Crea_Track_MovingMap(const TStringNomFitx& name, bool& created) {
    const int listed = Tracks().Pos_Vuelo(name);
    created = listed < 0;
    // A track that is already listed is returned as it stands: it is neither read again nor given
    // the recorder's settings.
    if (!created) return &Tracks()[listed];

    auto track = std::make_unique<TVolGPS>(&Tracks());
    DescribeRecorder(*track);
    TStringNomFitx file = name;
    // The old file is continued under its name only if Lee succeeds, leaves no error text and
    // yields a point. Otherwise it is to be put aside, and if that fails the recording goes to a
    // free name beside it.
    if (DString error; TFitxUtils::Tamanyo_Archivo_b(name) > 0) {
        // A note tells of lines that were passed over. What was read goes into the new file.
        if (track->Lee(name, error, nullptr) && !error.strlen() && track->NumeroPuntos())
            MarkWritten(*track);
        else if (!KeepUnreadableFileAside(name, error))
            file = FreeNameBeside(name, PtrIdiomaDef->DudazUZI[20204]);  // "new"
    } else {
        FileStamps::Remember(name);  // one that appears there, as with its stick, is another trip's
    }
    track->nombre = file;
    track->en_vivo = true;
    Tracks().Anyade_Trk(*track);
    // The list has the track by now, so the unique_ptr must let go of it or it would be deleted on
    // return.
    return track.release();
}

void TDatos_VarnoGPS::Inicia_Moving_Map(bool withGps, bool withoutRealTime, int port) {
    // Works as a switch: a port that is already active is deactivated. Protocolo is asked only
    // with a GPS in real time, and its refusal also ends in Desactivate. Without a GPS, PORT_All
    // is activated instead of the given port.
    if (!Flota().Port(port) && (!withGps || withoutRealTime || Protocolo.Activa_TiempoReal(port)))
        Flota().Activate(withGps ? port : PORT_All, gpsEvent.get());
    else
        Flota().Desactivate(port);
}

void TDatos_VarnoGPS::RefreshNetCategory() {
    const TPuntoCoord place = Flota().Ultimo();
    const TMapa* const map = place.Rellenado() ? Mapas().Busca_Mapa_En(place, 1, 0, nullptr, 0) : nullptr;
    // GetNetCategory fills roadCategory itself. Whichever step fails sets it to -1, so the
    // category of an earlier place doesn't linger.
    if (!map || !map->vectorMap || !map->vectorMap->GetNetCategory(place, roadCategory)) roadCategory = -1;
}

TTrackRutaBase* TDatos_VarnoGPS::GetAnimationTrack() {
    return animator.track = Busca_TrackRuta(animator.track);
}

float TAnimador09::Get_Velocidad_Anim() const {
    constexpr float kWinding = 20;
    if (paused) return 0;
    // Rewinding wins if both flags are set. With Velocidad 10 and speedDivisor 1 it gives -200,
    // advancing 200.
    return Config->Play.Velocidad / speedDivisor * (rewinding ? -kWinding : advancing ? kWinding : 1);
}

void TAnimador09::Advance(int milliseconds) {
    // 500 ms at speed 4 add 2; while rewinding the step is negative.
    tiempo += double(float(milliseconds) * Get_Velocidad_Anim() / 1000);
}

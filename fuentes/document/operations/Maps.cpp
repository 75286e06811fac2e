// Parts of maps, and maps that scripts ask for.
#include "base/MessageBoxCodes.h"
#include "base/TRegistroUsuario.h"
#include "base/threads/TProcesosLentos.h"
#include "dem3d/relief/TRelieves.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/TMapaDownload.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/Losses.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "vectormaps/TMapaVectorialBase.h"

namespace {

// The maps that came with the program, and the images of elevation models, don't count.
std::vector<TMapa*> UsersMaps(TCjtoCharts& maps) {
    // Keeps the order of the map set and hands out its pointers without owning them.
    std::vector<TMapa*> own;
    for (int i = 0; i < maps.Numero(); i++)
        if (TMapa* map = maps.ElemN(i); !map->backdrop && !map->Es_Vacio() && !map->Es_Dem())
            own.push_back(map);
    return own;
}

void TellWhere(const char* text, const TStringNomFitx& file) {
    ElemsIO.MessageBoxIO(DString().Dsprintf(text, file.c_str()), PtrIdiomaDef->ProgramName(), MB_Information);
}

}  // namespace

// Despite the name, vector maps count as well. It is true for exactly one map of the user's; with
// none or several, a message says which is the case.
bool TDatos_VarnoGPS::MsgUnSoloMapaRaster() {
    const size_t open = UsersMaps(Mapas()).size();
    if (open == 1) return true;
    const auto& texts = PtrIdiomaDef->DudazUZI;
    // "Leave only one map open for this."
    MessageBoxGPS(open ? texts[95] : texts[66], PtrIdiomaDef->ProgramName(), MB_Ok);  // "No map is open."
    return false;
}

// Works in two ways. With a source, the part is only cut into target. Without one, the single open
// map is the source, and the part is also saved under a name that the user chooses.
bool TDatos_VarnoGPS::CrearSubmapaSelect(TMapa* source, TMapa& target, const TRectCoord& area, bool,
                                         TMonitorProc* monitor) {
    const bool intoFile = !source;
    if (intoFile && !MsgUnSoloMapaRaster()) return false;
    // The check above has made sure that the list has exactly one map, so front() has something to
    // return.
    if (intoFile) source = UsersMaps(Mapas()).front();
    if (!source || !source->vectorMap) return false;

    const bool editable = source->VectorialEditable();
    TStringNomFitx name;
    // The name is asked for before the cutting, so a user who cancels loses no time. Cancelling
    // returns false without a message.
    if (intoFile && !Get_Nombre_Archivo(editable ? TA_MapasVectoriales : TA_FastVectorMaps, name, GNA_Guardar,
                                        PtrIdiomaDef->Mapas[78]))  // "Save the part of the map"
        return false;
    DString error;
    if (editable) {
        // The new map must be of the same sort as its source: editable maps are created directly,
        // the others through the extension of the file name.
        target.Crea_Mapa_Vectorial("part.mpv", error, nullptr, nullptr);  // without a name it can't be saved
    } else {
        target.vectorMap.reset();
        target.vectorFile = "part.MPVF";  // the extension chooses the kind
        target.SetNewMapaVectorial();
    }
    if (!target.vectorMap) return false;
    const bool cut = target.vectorMap->CreaTrozo(*source->vectorMap, area, false, error, monitor);
    // The extent of the target comes from its new vector map, so it is set only after a successful
    // cut.
    if (cut) target.Set_Extremos_Mapa_Vectorial();
    if (!intoFile) return cut;

    // Saved like any map: that knows all formats which the dialog lists.
    const ReplacedElement replaced(name, target);
    // A failed cut is never written. Both steps share the error text, so the one message below
    // serves for either.
    const bool saved = cut && target.GravateComo(name, error, monitor, nullptr);
    ElemsIO.MessageBoxIO2(saved, error);
    if (!saved) return false;
    replaced.FileWasReplaced();
    // Reached only after a successful save, so the map index never lists a part that wasn't
    // written.
    Mapas().mapIndex->Anyade_Chart_Lista_Marcos(name, false);
    TellWhere(PtrIdiomaDef->Mapas[21970], name);  // "The part of the map is in %s."
    return true;
}

void TDatos_VarnoGPS::CrearSubDEMSelect(const TRectCoordi& area) {
    // With no model or several it returns silently, since it couldn't tell which to cut.
    if (Relieves().Numero() != 1) return;
    struct Cut {
        const TRelieve& source;
        TRectCoordi area;
        Tdem part;
    } cut{*Relieves()[0], area, Tdem()};
    // The job takes a plain function, so source, area and result travel together in the struct.
    const auto run = [](void* data, DString& error, TMonitorProc* monitor) {
        Cut& job = *static_cast<Cut*>(data);
        return job.source.Exporta_subDEM(job.area, job.part, -1, monitor, error);
    };
    const char* title = PtrIdiomaDef->ProgramName();
    if (DString error; !Ejecuta_Proceso_Lento(run, &cut, error, PtrIdiomaDef->Relieves[22612],
                                              title))  // "Cutting out the elevation model"
        return void(MessageBoxGPS(error, title, MB_Error));
    cut.part.nombre = DString("sector-") << cut.source.nombre.nom_fitx_ext();
    // Samples as wide as a float go to HDR, others to VDEM; a model with 2 bytes per sample thus
    // becomes a VDEM.
    cut.part.nombre.Cambia_Ext(cut.part.bytesPerSample == sizeof(float) ? "HDR" : "VDEM");  // keeps decimals
    ElemsIO.Guarda_Elemento_Como(cut.part);
}

void TDatos_VarnoGPS::Pinta_Relieve_Vect(IDCcoord& idc) {
    // Each model gets this test while it draws, so it can ask whether any visible model, not just
    // itself, covers a place.
    const auto covers = [this](const TPuntoCoord& place) {
        return Relieves().Localiza_Relieve_Punto(place, false) >= 0;
    };
    for (TRelieve* relief : Relieves().All()) relief->Pinta_Vect(idc, covers);
}

bool TDatos_VarnoGPS::DescargaMapa2006(const char* script, TStringNomFitx& file, TRectCoord&, int mode,
                                       const char*) {
    constexpr int kByScript = 1;
    TMapaDownload download;
    // For any other mode the result is false and the script isn't even read.
    return mode == kByScript && download.Lee_Script2006(script) && DescargaMapa2006b(download, nullptr, file);
}

bool TDatos_VarnoGPS::DescargaMapa2006b(TMapaDownload& download, TRectCoord*, TStringNomFitx& file) {
    // Versions are held as hundredths: 1234 is shown as 12.34. The check comes first, so it holds
    // for every kind of download.
    if (download.requiredVersion > Version_Programa_100()) {
        DString text;  // "This needs a newer version"
        // "This needs a newer version of the program"
        text.Dsprintf("%s (%.2f)", PtrIdiomaDef->DudazUZI[49], download.requiredVersion / 100.0);
        MessageBoxGPS(text, PtrIdiomaDef->ProgramName(), MB_Error);
        return false;
    }
    // A private address is handed back as the file, and nothing is fetched here. Any other kind
    // needs the name of a download module and ends in a message; without that name it fails
    // silently.
    if (download.kind != TMapaDownload::AtPrivateAddress)
        return download.downloadModule.strlen() && DescargaMapa2006c(download, file);
    file = download.privateAddress;
    return true;
}

// Only tells the user which module is needed, so the result is always false and the file name is
// left alone.
bool TDatos_VarnoGPS::DescargaMapa2006c(TMapaDownload& download, TStringNomFitx&) {
    DString text = PtrIdiomaDef->Mapas[20220];  // "This map comes through the download module..."
    text.Sustituye("%s", download.downloadModule);
    MessageBoxGPS(text, PtrIdiomaDef->ProgramName(), MB_Error);
    return false;
}

const char16_t* TDatos_VarnoGPS::GetCountryKeyboard() const { return TIdiomaDef::GetKeyboard(); }
bool TDatos_VarnoGPS::IsRightToLeft() const { return TIdiomaDef::IsRightToLeft(); }

// The keyboard of the default routing map wins. Without such a map, or if it has none, that of the
// program's language is used.
const char16_t* TDatos_VarnoGPS::GetCountryMapKeyboard() {
    const TMapaVectorialBase* map = Mapas().GetDefaultRoutingMap();
    const char16_t* own = map ? map->GetCountryKeyboard() : nullptr;
    return own ? own : TIdiomaDef::GetStaticCountryKeyboard();
}

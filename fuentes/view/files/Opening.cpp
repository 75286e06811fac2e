// Opening files: a worker reads them, and the main thread adds them to the document.
#include <algorithm>
#include <array>
#include <deque>
#include <future>
#include <optional>
#include <unordered_set>

#include "base/ErrorTexts.h"
#include "base/System.h"
#include "base/TRegistra.h"
#include "base/threads/TProcesosLentos.h"
#include "canvas/IDC_VarnoGPS.h"
#include "charts/photos/TCjtoFotos.h"
#include "commands/Commands.h"
#include "dem3d/grid/Tdem.h"
#include "document/FileNameIndex.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/TPerfil.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/preview/TFileThumbPaintVarno.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/OpeningErrors.h"
#include "elements/filetypes/TElemsIO.h"
#include "elements/lifetime/RefElemento.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/io/DiskPath.h"
#include "files/io/FileStamps.h"
#include "files/io/Leftovers.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileReading.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapfiles/ImageMapFile.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/services/TThreadPitidos.h"
#include "net/TDownloadData.h"
#include "net/TInternetZKV.h"
#include "net/http/HttpTransfer.h"
#include "polylines/convert/DrawingFiles.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "view/ExtentInView.h"
#include "view/Messages.h"
#include "view/PendingDialogs.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/WindowCallbacks.h"
#include "view/attachments/Attachments.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/files/Backdrops.h"
#include "view/files/MapFactory.h"
#include "view/files/UnsavedChanges.h"
#include "view/tools/Removals.h"
#include "waypoints/TBalizasBase.h"

namespace {

constexpr int kStepsOfFile = 1000;
constexpr int kRecentFiles = 10;
constexpr int kMostWholeTiffs = 5;
constexpr float kSmallestShown = 100;  // metres
constexpr int kSmallShare = 3;         // of the window

struct FileToOpen {
    TStringNomFitx name;
    TTipoObjetoGPS kind = OBJ_None;
    bool toRead = false, wasRead = false;
    VectorP<TElementoGPS> read;
    RefElemento element;   // open before, or now
    bool wasOpen = false;  // then it is read only if somebody else has changed it since
    DString formerStamp;   // of what is open
    DString error;
    int import = 0;  // the command that asks for what the file doesn't tell
};

// Files that need an answer of the user. Each question has a window of its own, and the next one waits until
// that is closed.
class PendingImports {
public:
    explicit PendingImports(TVisor_VarnoGPS& view) : view_(view) {}

    void Add(int command, const TStringNomFitx& file) {
        const std::pair import(command, file);
        if (std::ranges::find(waiting_, import) != waiting_.end()) return;  // opened by a double click
        waiting_.push_back(import);
        if (waiting_.size() == 1) AskNext();
    }

private:
    void AskNext() {
        view_.Post([this] {
            const RefElemento view = &view_;
            const auto [command, file] = waiting_.front();
            try {
                view_.Ejecuta_Comanda_ObjD(command, file);
            } catch (const std::exception& failure) {
                if (view) view_.ShowError(failure.what());
            }
            if (!view) return;
            waiting_.pop_front();
            if (!waiting_.empty()) AskNext();
        });
    }

    TVisor_VarnoGPS& view_;
    std::deque<std::pair<int, TStringNomFitx>> waiting_;  // first the one that is asked about
};

bool MayHaveNews(const FileToOpen& file) {
    return !file.wasOpen || file.kind == OBJ_PhotoFolder || FileStamps::ChangedElsewhere(file.name);
}

bool IsData(TTipoObjetoGPS kind) {
    constexpr TTipoObjetoGPS kKinds[] = {OBJ_Track, OBJ_Route,       OBJ_WaypointFile, OBJ_ElevationModel,
                                         OBJ_Map,   OBJ_PhotoFolder, OBJ_Photo,        OBJ_Exchange};
    return std::ranges::count(kKinds, kind);
}

bool RunsSomething(TTipoObjetoGPS kind) {
    return kind == OBJ_Script || kind == OBJ_MapCreation || kind == OBJ_Quality || kind == OBJ_Workspace;
}

bool IsArchive(const TStringNomFitx& name) {
    return std::ranges::any_of(std::array{"ZIP", "GZ", "TGZ", "BZ2", "XZ", "TAR", "7Z", "RAR"},
                               [&](const char* extension) { return name.es_extension(extension); });
}

// Without blanks and quotes around it, and with its folder.
TStringNomFitx WholeName(TVisor_VarnoGPS& view, std::string_view text) {
    constexpr std::string_view kBlanks = " \t", kBesideSelected = "|sel:";
    text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
    text.remove_suffix(text.size() - (text.find_last_not_of(kBlanks) + 1));
    if (const size_t end = text.find('"', 1); text.starts_with('"') && end != text.npos)
        text = text.substr(1, end - 1);
    const TElementoGPS* selected = text.starts_with(kBesideSelected) ? view.GetObjetoSeleccionado() : nullptr;
    if (selected) text.remove_prefix(kBesideSelected.size());
    TStringNomFitx name(std::string(text).c_str());
    if (selected) name.Set_Path_del_Fitx(selected->nombre);
    Config->Decodifica_MacrosVarnoGPS(name);
    return OriginalSpelling(name.c_str()).c_str();
}

std::optional<TRectIG> BoxInWindow(TVisor_VarnoGPS& view, TRectCoord extent) {
    if (extent.Solo_1_Punto()) extent.Expandete(10 * kSmallestShown);
    TRect4d corners;
    if (view.Visor2DVacio() || !view.idc.cvar(extent, corners)) return {};
    TRectIG box;
    corners.Rect_Excrito(box);
    return box;
}

bool OutOfSightOrSmall(TVisor_VarnoGPS& view, const TRectCoord& extent) {
    const std::optional<TRectIG> found = BoxInWindow(view, extent);
    if (!found) return true;
    const TRectIG box = *found, client = view.idc.GetClientRect();
    const bool small = box.Ancho() * int64_t{kSmallShare} < client.Ancho() &&
                       box.Alto() * int64_t{kSmallShare} < client.Alto();
    const bool coversMiddle = box.left <= client.Centro().x && client.Centro().x <= box.right &&
                              box.top <= client.Centro().y && client.Centro().y <= box.bottom;
    return small || !(coversMiddle || view.idc.Punto_Visible(box.Centro(), 0));
}

// The frame round a far journey may hold the whole view, and no point of it. Maps fill theirs.
bool IsInSight(TVisor_VarnoGPS& view, TElementoGPS& e) {
    const auto isSeen = [&](const TPuntoCoord& place) {
        TPointIG pixel;
        return place.Rellenado() && view.idc.cvar(place, pixel) && view.idc.Punto_Visible(pixel, 0);
    };
    const auto anyOf = [](auto& list, const auto& is) {
        for (auto& each : list)
            if (is(each)) return true;
        return false;
    };
    if (auto* track = dynamic_cast<TVolGPS*>(&e))
        return anyOf(track->puntos, [&](const TPuntVol& point) { return isSeen(point.Coord); });
    if (auto* waypoints = dynamic_cast<TBalizasBase*>(&e))
        return anyOf(*waypoints, [&](const TBaliza& waypoint) { return isSeen(waypoint.Coord); });
    if (auto* photo = dynamic_cast<TFoto*>(&e); photo && photo->Tiene_Coordenadas())
        return isSeen(photo->position);
    VectorP<TElementoGPS> children(10, 10, false);
    if (dynamic_cast<TConjuntoElemsGPS*>(&e) && e.ObtenHijos_Adv(children, nullptr))
        return anyOf(children, [&](TElementoGPS& child) { return IsInSight(view, child); });
    const std::optional<TRectIG> box = BoxInWindow(view, ExtentInView(e));
    return !box || box->Touches(view.idc.GetClientRect());
}

// A map and the picture or the lines that it shows may be given together.
std::string Identity(const FileToOpen& file) {
    if (file.kind == OBJ_Map && !IsWebAddress(file.name.View()))
        if (const TStringNomFitx own = MapFileOf(file.name); TFitxUtils::Verifica_Existencia_Archivo(own))
            return ResolvedPath(own);
    return ResolvedPath(file.name);
}

// The command that asks for the projection, where only the user can tell it.
int ImportThatAsks(const FileToOpen& file) {
    if (file.kind == OBJ_Map && (HasWorldFile(file.name) || PlugInFormats.EsFicheroVectImport(file.name)) &&
        file.error.View().find(kForTheProgram) != std::string_view::npos)
        return CMD_ImportMap;
    const bool cancelled = !file.error.strlen();
    if (file.kind == OBJ_ElevationModel && file.name.es_extension("TXT") && !cancelled)
        return CMD_ImportElevations;
    if (file.kind != OBJ_ElevationModel || !file.name.es_extension("HDR")) return 0;
    TStringNomFitx beside;
    DString ignored;
    bool lacks = false;
    return !FindSideFile(file.name, "PRJ", beside) &&
                   Tdem().Importa_DEM(file.name, lacks, ignored, nullptr, nullptr, nullptr) && lacks
               ? CMD_ImportElevations
               : 0;
}

// One call of Abre_Archivos, which shares it with its worker.
class TDatosAbreArchivos : public std::enable_shared_from_this<TDatosAbreArchivos> {
public:
    TDatosAbreArchivos(TVisor_VarnoGPS& view, ETipoArchivo type, const char* options)
        : view_(view), type_(type), options_(options ? options : ""), readerOptions_(options_) {}

    void Prepare(const VectorS<TStringNomFitx>& names);
    bool Read();  // false: the worker no longer responds, and what it reads is its own
    TElementoGPS* AddAll(const TPointIG* drop);
    void Show(TElementoGPS* first, EOpenFileZoomToParam zoom);
    void Report();
    void AskForTheRest();

private:
    static bool func_abre_archivos(void* job, DString&, TMonitorProc* monitor);
    bool Has(std::string_view option) const { return options_.View().find(option) != std::string_view::npos; }
    bool MayBeReadAgain(const TElementoGPS& open) const;
    void Abre_Archivo_priv(FileToOpen& file, const TPointIG* drop);
    void AddRead(FileToOpen& file);
    void TakeNewPhotos(FileToOpen& file);
    void Start(FileToOpen& file);
    TRectCoord ExtentOfFiles() const;
    bool EachInSight() const;
    static bool WantsFromWeb(const FileToOpen& file);

    TVisor_VarnoGPS& view_;
    const ETipoArchivo type_;
    const DString options_;
    DString readerOptions_;
    std::deque<FileToOpen> files_;
};

void TDatosAbreArchivos::Prepare(const VectorS<TStringNomFitx>& names) {
    std::unordered_set<std::string> seen;
    for (const TStringNomFitx& given : names) {
        const TStringNomFitx name = WholeName(view_, given.View());
        if (!name.strlen()) continue;
        if (!IsWebAddress(name.View())) TidyBeside(name);
        FileToOpen& file = files_.emplace_back();
        file.name = name;
        const int query = IsWebAddress(name.View()) ? name.strchr('?') : -1;
        file.kind = TipoExtension(name.SubString(0, query < 0 ? INT_MAX : query), OBJ_None, type_);
        file.kind = KindByContent(name, file.kind);
        const bool picture = file.kind == OBJ_None && (name.es_extension("PNG") || name.es_extension("BMP"));
        const bool photo = file.kind == OBJ_Photo && type_ != TA_Fotos;
        if (TStringNomFitx found; (picture || photo) && FindSideFile(name, "IMP", found)) {
            const TStringNomFitx own = MapFileOf(name);  // of a picture that was saved as a map
            const bool known = TFitxUtils::Verifica_Existencia_Archivo(own);
            DString ignored;  // what is wrong with a damaged one is told when it opens
            if (known || (picture && !TMapa().LeeEx(found, ignored, nullptr, true, nullptr)))
                file.name = known ? own : found, file.kind = OBJ_Map;
        }
        if ((picture || photo) && !IsWebAddress(name.View()) && HasWorldFile(name)) file.kind = OBJ_Map;
        const bool tiff = file.kind == OBJ_Map && (name.es_extension("TIF") || name.es_extension("TIFF"));
        if (TStringNomFitx found;
            (tiff || ((picture || photo) && file.kind != OBJ_Map)) && FindSideFile(name, "MAP", found)) {
            TMapa map;
            DString ignored;
            if (map.LeeEx(found, ignored, nullptr, true, nullptr) && SameFile(map.imageFile, name) &&
                !(tiff && TMapa().LeeEx(name, ignored, nullptr, true, nullptr)))  // it tells its place itself
                file.name = found, file.kind = OBJ_Map;
        }
        if (type_ == TA_Relieves && name.es_extension("GZ")) file.kind = OBJ_ElevationModel;
        if (file.kind == OBJ_Map && !IsWebAddress(name.View()) &&
            !TFitxUtils::Verifica_Existencia_Archivo(name))
            view_.Datos().Mapas().mapIndex->Busca_Mapa_ConNombre(file.name);  // it may have moved
        if (!seen.insert(Identity(file)).second) {
            files_.pop_back();
            continue;
        }
        const TElementoGPS* const open = file.element = view_.Datos().Busca_Elemento_GPS_nom(file.name);
        file.wasOpen = open;
        file.toRead = IsData(file.kind) && (!open || MayBeReadAgain(*open));
    }
    if (files_.size() > kMostWholeTiffs && files_[0].name.es_extension("tif"))
        readerOptions_ << " /forcetiles";
}

// What isn't saved stays, and so does what leads him or is being recorded. A photo is read with its folder,
// which takes in only what is new.
bool TDatosAbreArchivos::MayBeReadAgain(const TElementoGPS& open) const {
    if (Has("/passive")) return false;
    if (open.Tipo() == OBJ_PhotoFolder) return true;
    const bool isInFolder = open.padre && open.padre->Tipo() == OBJ_PhotoFolder;
    return !isInFolder && !open.Modificado() && !view_.Datos().Flota().Uses(&open);
}

bool TDatosAbreArchivos::Read() {
    struct Share : DeletableObject {
        explicit Share(std::shared_ptr<TDatosAbreArchivos> it) : job(std::move(it)) {}
        const std::shared_ptr<TDatosAbreArchivos> job;
    };
    if (std::ranges::none_of(files_, &FileToOpen::toRead)) return true;
    const bool inMemory =
        std::ranges::any_of(files_, [](auto& file) { return file.name.View().starts_with("ISTREAM:"); });
    TProcesosLentos process;
    process.Func = func_abre_archivos;
    process.Datos = this;
    process.Borrar = std::make_unique<Share>(shared_from_this()).release();
    // "Opening %s"
    process.Texto = files_.size() == 1
                        ? WithName(PtrIdiomaDef->DudazUZI[82], FriendlyNameFitx(files_[0].name))
                        : DString(PtrIdiomaDef->Menu[769]);  // "Opening files"
    process.Titulo = PtrIdiomaDef->ProgramName();
    process.InThread = !Has("/nothread") && !inMemory;
    return process.Ejecuta();
}

bool TDatosAbreArchivos::func_abre_archivos(void* job, DString&, TMonitorProc* monitor) {
    auto& self = *static_cast<TDatosAbreArchivos*>(job);
    const WaitOnce forServers;
    TMonitorProc::Start(monitor, int(self.files_.size()) * kStepsOfFile);
    for (FileToOpen& file : self.files_) {
        if (TMonitorProc::HayStop(monitor)) break;
        if (monitor && self.files_.size() > 1) monitor->Detail = file.name.nom_fitx_ext();
        TMonitorProcHijo part(monitor, kStepsOfFile);
        if (!file.toRead || !MayHaveNews(file)) continue;
        file.formerStamp = FileStamps::Note(file.name);
        FileStamps::Remember(file.name);
        try {
            file.wasRead = ReadFile(file.kind, file.name, self.readerOptions_, file.read, file.error, &part);
        } catch (const std::exception& e) {
            file.error = e.what();
        }
        // A GPX file may be an empty set of ours.
        const bool foreign = file.name.es_extension("kml") || file.name.es_extension("kmz");
        if (foreign && file.error.strlen() && !file.read.Numero()) file.wasRead = false;
        // ... which the user has emptied: he needn't hear of that at each start.
        if (file.wasRead && !file.read.Numero() && self.Has("/passive")) file.error = "";
        // Of a file that is empty or cut short by now, what is open is the better copy.
        if (file.wasOpen && file.wasRead && file.error.strlen()) file.wasRead = false, file.error = "";
        if (file.wasRead) continue;
        if (file.wasOpen) FileStamps::Recall(file.name, file.formerStamp);
        if (part.HayStop())
            file.error = "";
        else if (!file.error.strlen())
            file.error = PtrIdiomaDef->DudazUZI[20805];  // "The file can't be read."
    }
    return true;
}

TElementoGPS* TDatosAbreArchivos::AddAll(const TPointIG* drop) {
    TPerfil shown;
    TCjtoCharts& maps = view_.Datos().Mapas();
    const bool hadView = view_.Guarda_Vista_Perfil(shown);
    const TMapa* const primary = maps.HayChart() ? maps.Primario() : nullptr;
    bool anyMap = false;
    {
        const QuietChanges quiet(view_);
        for (FileToOpen& file : files_) {
            if (file.element || file.wasRead) Abre_Archivo_priv(file, drop);
            if (!file.element && Has("/passive")) view_.Tool<AbsentFiles>().Failed(file.name);
            anyMap |= file.element && (file.kind == OBJ_Map || file.kind == OBJ_ElevationModel);
        }
    }
    if (anyMap) {
        KeepBackdropsBehind(view_);
        if (maps.Primario() != primary || !hadView)
            view_.Calcula_Vistas_Chart_Primario(hadView, shown, false);
    }
    for (size_t i = 0; i < files_.size(); i++) {
        FileToOpen& file = files_[i];
        if (!file.element && !Has("/passive")) file.import = ImportThatAsks(file);
        if (file.import) file.error = "";
        if (!file.element && !IsData(file.kind)) Start(file);
        const bool worthKeeping = file.element || (!file.error.strlen() && !file.toRead);
        if (worthKeeping && !Has("/norecent") && i + kRecentFiles >= files_.size() &&
            !IsWebAddress(file.name.View()))
            Nuevo_Archivo_Recent(file.name, OBJ_None, type_);
    }
    const auto first =
        std::ranges::find_if(files_, [](const FileToOpen& file) { return bool(file.element); });
    return first == files_.end() ? nullptr : static_cast<TElementoGPS*>(first->element);
}

void TDatosAbreArchivos::TakeNewPhotos(FileToOpen& file) {
    TElementoGPS* const folder = file.element;
    TCjtoFotos::Of(view_.Datos()).TakeNews(static_cast<TFotos&>(*folder), static_cast<TFotos&>(file.read[0]));
    view_.Modificado_Objetos(false, folder);
}

// In the place of the open one, which comes back if that fails.
void TDatosAbreArchivos::AddRead(FileToOpen& file) {
    TDatos_VarnoGPS& document = view_.Datos();
    TElementoGPS* const open = file.element;
    if (open && file.kind == OBJ_PhotoFolder) return TakeNewPhotos(file);
    if (open) document.undo.Forget(*open);
    const int active = open ? document.Balizas().ActiveIn(*open) : 0;
    std::unique_ptr<TElementoGPS> former = open ? view_.Tool<Removals>().TakeOut(*open) : nullptr;
    if (!open || former)
        file.element = document.AddReadFile(file.kind, file.name, readerOptions_, file.read, file.error);
    if (former && file.element) {
        document.Balizas().SetActiveIn(*file.element, active);
        return view_.PostDeleteElem(*former.release());
    }
    if (open) FileStamps::Recall(file.name, file.formerStamp);
    if (DString ignored; former && document.Anyade_Objeto(former.get(), ignored))
        file.element = former.release();
}

void TDatosAbreArchivos::Abre_Archivo_priv(FileToOpen& file, const TPointIG* drop) {
    TDatos_VarnoGPS& document = view_.Datos();
    RegistraComun(DString("---> Abre Archivo : ") << file.name);
    if (file.wasRead)
        AddRead(file);
    else
        document.Reabriendo_Archivo(file.element);
    TElementoGPS* const e = file.element;
    if (!e) return;
    if (!Has("/passive")) document.Balizas().WasOpened(e);
    if (Has("/visible=0")) e->bits.visible = false;
    TPuntoCoord place;
    if (drop && view_.GetCoordsPantallaSuperf(*drop, place) && e->Tipo() == OBJ_Photo &&
        e->Desplaza_a(place, -1, DESPL_Try)) {
        document.undo.Empila(*e, TUndoEditElementoGPS::MODIFIES, false);
        e->Desplaza_a(place, -1, DESPL_WithoutPosition);
    }
}

bool TDatosAbreArchivos::WantsFromWeb(const FileToOpen& file) {
    const TStringNomFitx name = file.name.nom_fitx_ext();
    const char* question = file.kind == OBJ_Workspace
                               // "%s is a workspace from the web. It closes..."
                               ? PtrIdiomaDef->DudazUZI[21060]
                               // "%s comes from the web and runs as a script..."
                               : PtrIdiomaDef->DudazUZI[21030];
    return AskCarefully(WithName(question, IsWebAddress(file.name.View()) ? file.name : name));
}

// What runs comes whole from the web, behind the wait window.
bool IsHere(TStringNomFitx& source, DString& error) {
    if (!IsWebAddress(source.View())) return true;
    TDownloadData request;
    request.url = source;
    const TStringNomFitx name = PlainFileName(source.View().substr(0, source.View().find('?')));
    request.file = source = GestorArchivosTemporales.Nuevo(name);
    // "Opening %s"
    const bool done =
        Ejecuta_Proceso_Lento(TInternetZKV::FuncDownloadData, &request, error,
                              WithName(PtrIdiomaDef->DudazUZI[82], request.url), PtrIdiomaDef->ProgramName());
    if (error == PtrIdiomaDef->DudazUZI[81]) error = "";  // "Cancelled by the user": he knows
    return done;
}

// A file that is no data: it is run or shown.
void TDatosAbreArchivos::Start(FileToOpen& file) {
    const DString name = file.name.nom_fitx_ext();
    TStringNomFitx source = file.name;
    // Who opens all files of a folder hasn't chosen the script among them.
    const bool besideData =
        std::ranges::any_of(files_, [](const FileToOpen& other) { return !RunsSomething(other.kind); });
    if (RunsSomething(file.kind) && (!Has("/mayrun") || besideData)) {
        // "%s isn't started from a workspace or a..."
        file.error = WithName(PtrIdiomaDef->DudazUZI[20806], name);
    } else if (IsWebAddress(file.name.View()) && (file.kind == OBJ_MapCreation || file.kind == OBJ_Quality)) {
        // "%s works on the files beside it. Save..."
        file.error = WithName(PtrIdiomaDef->DudazUZI[21061], name);
    } else if (RunsSomething(file.kind) && (IsWebAddress(file.name.View()) || Has("/fromweb")) &&
               !(WantsFromWeb(file) && IsHere(source, file.error))) {
        return;
    } else if (file.kind == OBJ_Workspace) {
        view_.Abrir_Perfil(source, file.error, nullptr, true);
    } else if (file.kind == OBJ_Script && view_.Window().OnAbreScript) {
        view_.Window().OnAbreScript(source, options_, nullptr);
    } else if (file.kind == OBJ_Sound && (file.name.es_extension("WAV") || file.name.es_extension("MP3"))) {
        ThreadPitidos->Ejecuta_WAV(file.name);
    } else if ((file.name.es_extension("ASC") || file.name.es_extension("AGR")) && !Has("/passive")) {
        file.import = CMD_ImportElevations;
    } else if (NeedsMissingPlugIn(file.name)) {
        file.error = GetErrorAcad(file.name);
    } else if (file.kind == OBJ_TextFile && !Has("/passive")) {
        Ejecuta_Visor_Textos_Contenedor(file.name, file.error);
    } else if ((file.kind == OBJ_Video || file.kind == OBJ_Sound) && !Has("/passive")) {
        Ejecuta_Archivo_Externo(file.name, file.error);
    } else if (file.kind == OBJ_MapCreation) {
        RunFendrilo(view_, file.name);
    } else if (file.kind == OBJ_Quality) {
        Ejecuta_Control_Calidad(view_, file.name);
    } else if (TStringNomFitx header; (file.name.es_extension("BIL") || file.name.es_extension("FLT")) &&
                                      FindSideFile(file.name, "HDR", header)) {
        // "%s holds only the heights. Open their header: %s."
        file.error.Dsprintf(PtrIdiomaDef->Relieves[22601], name.c_str(), header.nom_fitx_ext().c_str());
    } else if (file.kind == OBJ_Object3D) {
        // "%s is an object for the 3D view, such as an..."
        file.error = WithName(PtrIdiomaDef->DudazUZI[22620], name);
    } else if (file.kind == OBJ_None && HasOwnViewer(file.name) && !Has("/passive")) {
        Ejecuta_Adjunto(view_, nullptr, file.name, RUN_Asked, file.error);
    } else if (file.name.es_extension("PBF")) {
        // "%s is a packed extract of OpenStreetMap. Unpack..."
        file.error = WithName(PtrIdiomaDef->DudazUZI[22623], name);
    } else if (file.name.es_extension("CSV")) {
        // "%s is a table. For waypoints choose Data,..."
        file.error = WithName(PtrIdiomaDef->DudazUZI[22624], name);
    } else if (IsArchive(file.name)) {
        // "%s is an archive. Unpack it, and open what..."
        file.error = WithName(PtrIdiomaDef->DudazUZI[22622], name);
    } else if (file.kind != OBJ_Rds) {
        file.error = DString(PtrIdiomaDef->Mapas[24]) << " " << name;  // "Unknown kind of file:"
    }
}

// Web maps are everywhere, so they count only when nothing else is opened.
TRectCoord TDatosAbreArchivos::ExtentOfFiles() const {
    std::vector<TElementoGPS*> data, web;
    for (const FileToOpen& file : files_) {
        TElementoGPS* const e = file.element;
        const auto* map = dynamic_cast<const TMapa*>(e);
        if (e) (map && map->ModoChartRemoto() ? web : data).push_back(e);
    }
    const TRectCoord extent = ExtentInView(data);
    return extent.filled ? extent : ExtentInView(web);
}

bool TDatosAbreArchivos::EachInSight() const {
    return std::ranges::all_of(files_, [this](const FileToOpen& file) {
        TElementoGPS* const e = file.element;
        return !e || !ExtentInView(*e).filled || IsInSight(view_, *e);
    });
}

// The user may have hidden its kind long ago.
void ShowWithGroups(TElementoGPS& opened) {
    for (TElementoGPS* e = &opened; e; e = e->padre)
        if (!e->bits.visible) e->Modifica_Visible(true);
}

void TDatosAbreArchivos::Show(TElementoGPS* first, EOpenFileZoomToParam zoom) {
    if (!first) return;
    for (const FileToOpen& file : files_)
        if (file.element && zoom != OPEN_KeepView) ShowWithGroups(*file.element);
    const TRectCoord extent =
        zoom == OPEN_ZoomToAll || zoom == OPEN_MakeVisible ? ExtentOfFiles() : TRectCoord();
    if (zoom == OPEN_MakeVisible && !(extent.filled && (OutOfSightOrSmall(view_, extent) || !EachInSight())))
        zoom = OPEN_KeepView;
    if (zoom != OPEN_KeepView) view_.Empila_Vista_Previa();
    if (!Has("/noDatosModif")) {
        view_.Modificado_Objetos(zoom != OPEN_KeepView, first, DM_Opened);
        view_.SetObjetoSeleccionado(first, -1, true);
    }
    if (zoom == OPEN_KeepView) return;
    std::vector<TElementoGPS*> opened;
    for (const FileToOpen& file : files_)
        if (file.element) opened.push_back(file.element);
    if (extent.filled)
        view_.ZoomRect(extent, kSmallestShown, false, opened);
    else
        view_.Zoom_To_it(first, -1, kSmallestShown, false, false);
}

// One message with a line for each file, which names it.
void TDatosAbreArchivos::Report() {
    constexpr int kMostNamed = 20, kLongestReason = 300;
    DString all;
    int failures = 0;
    for (const FileToOpen& file : files_) {
        DString reason = file.error;
        if (const int end = reason.strstr(kForTheProgram); end >= 0) reason = reason.SubString(0, end);
        if (!file.element) reason = WhyNotOpened(file.name, reason);
        reason = reason.SubString(0, kLongestReason);  // it may quote a damaged file
        const std::string_view text = NoteText(reason);
        if (text.empty() || ++failures > kMostNamed) continue;
        const DString name = file.name.nom_fitx_ext();
        if (failures > 1) all << "\n";
        if (text.find(name.View()) == text.npos) all << name << ": ";
        all << std::string(text).c_str();
    }
    if (failures > kMostNamed) all << "\n... (" << failures << ")";
    if (!failures || Has("/automaps")) return;
    DString told;
    if (std::ranges::any_of(files_, [](const FileToOpen& file) { return bool(file.element); }))
        AddNote(told, all);
    else
        told = all;
    view_.ShowError(told);
}

void TDatosAbreArchivos::AskForTheRest() {
    for (const FileToOpen& file : files_)
        if (file.import) view_.Tool<PendingImports>().Add(file.import, file.name);
}

}  // namespace

TElementoGPS* TVisor_VarnoGPS::Abre_Archivos(const VectorS<TStringNomFitx>& names, const TPointIG* drop,
                                             EOpenFileZoomToParam zoom, ETipoArchivo type,
                                             const char* options) {
    if (!TThreadZKV::InMainThreadNow()) {  // the document is the main thread's
        const auto task = std::make_shared<std::packaged_task<TElementoGPS*()>>([&] {
            return Abre_Archivos(names, drop, zoom, type, DString(options ? options : "") << " /nothread");
        });
        std::future<TElementoGPS*> opened = task->get_future();
        Post([task] { (*task)(); });
        return opened.get();
    }
    const auto job = std::make_shared<TDatosAbreArchivos>(*this, type, options);
    job->Prepare(names);
    if (!job->Read()) return nullptr;
    const RefElemento first = job->AddAll(drop);
    job->Show(first, zoom);
    job->Report();
    job->AskForTheRest();
    PutBackWaitingPhotos(*this);
    return first;
}

TElementoGPS* TVisor_VarnoGPS::Abre_Archivo(const TStringNomFitx& name, const TPointIG* drop,
                                            const char* options, EOpenFileZoomToParam zoom,
                                            ETipoArchivo type) {
    if (!name.strlen()) return nullptr;
    VectorS<TStringNomFitx> names;
    names.Anyade(name);
    return Abre_Archivos(names, drop, zoom, type, options);
}

TElementoGPS* TVisor_VarnoGPS::Abre_Archivo_noThread(const TStringNomFitx& name, TMonitorProc*,
                                                     const char* options) {
    return Abre_Archivo(name, nullptr, DString(options ? options : "") << " /nothread");
}

bool TVisor_VarnoGPS::FileOpen(const char* name, ETipoArchivo type, const char* title) {
    if (name && *name) return Abre_Archivo(name, nullptr, "/mayrun", OPEN_MakeVisible);
    if (!title) title = PtrIdiomaDef->Menu[20812];  // "Open"
    if (Tool<PendingDialogs>().AskFileLater(type, title)) return false;
    TStringNomFitx chosen;
    VectorS<TStringNomFitx> names;
    TFileThumbPaintVarno previews;
    previews.dialogKind = type;
    bool zoom = false;
    const auto onePerMap = [this](VectorS<TStringNomFitx>& files) {
        Datos().Mapas().mapIndex->FiltraArchivosDlgAbrir(files);
    };
    return Get_Nombre_Archivo(type, chosen, GNA_AbrirVarios, title, &names, nullptr, nullptr, onePerMap,
                              &previews, &zoom) &&
           Abre_Archivos(names, nullptr, zoom ? OPEN_ZoomToAll : OPEN_MakeVisible, type, "/mayrun");
}

/*
 * Reads the points of interest and the speed cameras from their two folders into waypoint files,
 * ties each file to a layer that switches it on or off, and draws or searches them. Reading yields
 * a PoiFolders, either directly or in a Job on a worker thread. TakePois and TakeCameras then call
 * Renew, which removes the former files, and a LayerMatcher pairs the new ones with the layers
 * kept from before, so that the user's ticks survive. The collection and both layer sets change
 * only in that second step, never on the worker.
 */
#include "document/collections/TVecBalizasPOIs.h"

#include "base/threads/TProcesosLentos.h"
#include "canvas/IDCcoord.h"
#include "document/collections/PoiFolders.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/fields/TCamposXML.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "geocoding/TGeoCode.h"
#include "polylines/layers/TCapasPolilineasMain.h"
#include "settings/TConfig.h"

// Null until SetLayer was called. The cast down holds because SetLayer, which takes nothing but a
// TCapaPolilineas, is what fills layer_.
TCapaPolilineas* TBalizasPOIs::Layer() const {
    return static_cast<TCapaPolilineas*>(static_cast<TElementoGPS*>(layer_));
}
void TBalizasPOIs::SetLayer(TCapaPolilineas& layer) { layer_ = &layer; }

// Both the file's own layer and its whole set must be visible. A file without a layer counts as
// switched on.
bool TBalizasPOIs::IsSwitchedOn() const {
    const TCapaPolilineas* layer = Layer();
    return !layer || (layer->EsPintable(0.f, 0) && layer->GetCapasMain()->bits.visible);
}

// Sorting pairs orders by distance and, where that is equal, by index: 30, 10 and 10 metres at 0,
// 1 and 2 come out as 1, 2, 0. Only the nearest ones are made into places and have their icons
// loaded. The last step orders the whole list, with what the caller had in it already.
void TBalizasPOIs::GetProximityPOIS(const TPuntoCoord& point, VectorP<TGeoCode>& places) {
    std::vector<std::pair<double, int>> near;
    for (int i = 0; i < Numero(); i++) near.emplace_back(Distancia(point, (*this)[i].Coord), i);
    std::ranges::sort(near);
    for (const auto& [metres, i] : near | std::views::take(kMostNearPlaces)) {
        TBaliza& waypoint = (*this)[i];
        auto place = std::make_unique<TGeoCode>();
        place->position = waypoint.Coord, place->distance = metres;
        place->name = place->poi_name = waypoint.nombre;
        place->SetSymbol(waypoint.Verifica_Carga_DIB() ? waypoint.Icono : nullptr);
        places.Anyade(place.release());
    }
    ReordenaPoisDist(places);
}

namespace {

// Ties an abbreviation in a camera file's name to its layer and its place. A name with "FC" gets
// layer {G238} and position 0. The first row that fits wins, so the order of the rows matters.
struct CameraCategory {
    const char *abbreviation, *layer;
    int position;  // in the collection
};
// "Section controls", "Likely camera zones", "Red-light cameras", "Fixed cameras", "Accident black spots",
// "Dangerous stretches"
constexpr CameraCategory kCameraCategories[] = {{"EC", "{G241}", 2}, {"LZC", "{G240}", 1},
                                                {"CC", "{G239}", 3}, {"FC", "{G238}", 0},
                                                {"BP", "{G243}", 5}, {"BT", "{G244}", 4}};

// The layers of one of the two folders, under a name for the user.
class FolderLayers : public TCapasPolilineasMain {
public:
    // Without a layer file the set starts empty. `nombre` holds the path, which Renew compares to
    // see whether the folder has changed; the user reads the text of Nom__Elemento instead.
    FolderLayers(TElementoGPS* parent, const TStringNomFitx& file, bool cameras)
        : TCapasPolilineasMain(parent), cameras_(cameras) {
        if (DString error; TFitxUtils::Verifica_Existencia_Archivo(file)) LeeX(file, error, "", nullptr);
        nombre = file;
    }

    void Nom__Elemento(DString& text) override {
        // "Speed cameras", "Points of interest"
        text = cameras_ ? PtrIdiomaDef->DudazUZI[20208] : PtrIdiomaDef->DudazUZI[20207];
    }

private:
    bool cameras_;
};

// Gives a list the layers that are asked for, keeping those that it has of the same name, and drops the
// others.
class LayerMatcher {
public:
    explicit LayerMatcher(TCapasPolilineas& list) : list_(list) {
        for (TCapaPolilineas& layer : list.lista) {
            // The key is the name and whether there are sublayers, so a folder and a file both
            // called "Castles" keep separate layers. Of two layers with the same key the first is
            // kept; the other stays unclaimed and is dropped at the end.
            byName_.emplace(std::pair(layer.nombre.c_str(), layer.subcapas && layer.subcapas->lista.Numero()),
                            &layer);
            unclaimed_.insert(&layer);
        }
    }
    ~LayerMatcher() {
        for (TCapaPolilineas* layer : unclaimed_) list_.lista.EliminaP(layer);
    }

    TCapaPolilineas& Claim(const DString& name, bool category) {
        TCapaPolilineas*& layer = byName_[{name.c_str(), category}];
        if (!layer) {
            layer = &list_.AddLayer(list_.GetCapasMain()->CreaTipoUser());
            layer->nombre = layer->nombre_idiomas = name;
        }
        // The count starts from zero at the first claim only. Two camera files of one category
        // share a layer, and 40 and 25 points must add up to 65.
        if (unclaimed_.erase(layer)) layer->num_entidades = 0;
        return *layer;
    }
    // The file needs at least one waypoint, as the first one gives the layer its icon.
    void Link(TBalizasPOIs& file, const DString& name) {
        TCapaPolilineas& layer = Claim(name, false);
        layer.dim = 0;  // points
        layer.num_entidades += file.Numero();
        if (file[0].Verifica_Carga_DIB()) layer.fitx_icono = file[0].Icono->nom_fitx;
        layer.Load_Icon();
        file.SetLayer(layer);
    }

private:
    TCapasPolilineas& list_;
    std::map<std::pair<std::string, bool>, TCapaPolilineas*> byName_;
    std::set<TCapaPolilineas*> unclaimed_;
};

// Works down the folders, with a matcher of its own for each level, so that a layer is only
// matched with one at the same depth. Layers that no longer have a folder or file go when that
// level's matcher ends.
void AddCategory(TVecBalizasPOIs& collection, PoiFolders& category, TCapasPolilineas& layers) {
    LayerMatcher matcher(layers);
    for (PoiFolders& below : category.subfolders) {
        TCapaPolilineas& layer = matcher.Claim(below.path.nom_fitx_ext(), true);
        // A category's icon is the bitmap with the folder's own name, such as Castles.bmp for
        // Castles.
        const TStringNomFitx icon = TStringNomFitx(below.path) << (below.path.nom_fitx_ext() << ".bmp");
        layer.dim = 0;
        layer.fitx_icono = TFitxUtils::Verifica_Existencia_Archivo(icon) ? icon.c_str() : "";
        layer.Load_Icon();
        AddCategory(collection, below, layer.Sublayers());
    }
    for (auto& file : category.files) {
        // Linked while `file` still owns it; the next call hands it over to the collection.
        matcher.Link(*file, file->nombre.nom_fitx_sinext());
        DString message;
        collection.Anyade(*file.release(), message);
    }
}

TStringNomFitx PoiFolder() {
    DString folder;
    return Config->GetDirPOIs(folder);
}

TStringNomFitx CameraFolder() {
    DString folder;
    return Config->GetDirRadars(folder);
}

}  // namespace

struct TVecBalizasPOIs::Job {
    TVecBalizasPOIs& collection;
    std::function<void()> done;
    // Both paths are fetched when the job is made, before the worker starts, so that Read needn't
    // ask the settings for them.
    const TStringNomFitx poiFolder = PoiFolder(), cameraFolder = CameraFolder();
    PoiFolders pois{}, cameras{};
    TProcesosLentosCB worker{Read, this};  // the last member: it is stopped first

    // Runs on the worker and fills only the job's own members; the collection is left alone until
    // HandOver.
    static bool Read(void* self, DString&, TMonitorProc* monitor) {
        auto& job = *static_cast<Job*>(self);
        job.pois = ReadPoiFolder(job.poiFolder, monitor);
        job.cameras = ReadCameraFolder(job.cameraFolder, monitor);
        return true;
    }
    static void HandOver(void* self, void*, bool) {
        auto& job = *static_cast<Job*>(self);
        job.collection.TakePois(job.pois);
        job.collection.TakeCameras(job.cameras);
        job.done();
    }
};

TVecBalizasPOIs::TVecBalizasPOIs(TElementoGPS* parent) : TVecBalizas(parent) { nombre = "POIs"; }

TVecBalizasPOIs::~TVecBalizasPOIs() {
    // The job goes first, since it refers to this collection and could still hand files over to
    // it.
    job_.reset();
    SaveLayers();
}

// ---- Reading

void TVecBalizasPOIs::Init(TMonitorProc* monitor) {
    // Ends a background reading, which would otherwise replace these files again when it finished.
    job_.reset();
    Lee_Carpeta_POIs(monitor);
    Lee_Carpeta_Radares(monitor);
}

void TVecBalizasPOIs::Lee_Carpeta_POIs(TMonitorProc* monitor) {
    PoiFolders read = ReadPoiFolder(PoiFolder(), monitor);
    // After a stop the reading may be incomplete, so the former files and layers stay as they are.
    if (!TMonitorProc::HayStop(monitor)) TakePois(read);
}

void TVecBalizasPOIs::Lee_Carpeta_Radares(TMonitorProc* monitor) {
    PoiFolders read = ReadCameraFolder(CameraFolder(), monitor);
    if (!TMonitorProc::HayStop(monitor)) TakeCameras(read);
}

void TVecBalizasPOIs::InitInBackground(std::function<void()> done) {
    if (!TProcesosLentosCB::Publish) {  // a program without windows: nobody could take them over later
        Init(nullptr);
        return done();
    }
    CamposXML.Init();  // readers look into it
    // The former job is stopped before the new one is made; a plain reset with the new one would
    // destroy it only afterwards.
    job_.reset();
    job_.reset(new Job{*this, std::move(done)});
    // Set before Start, because the worker may finish at once.
    job_->worker.EndFunction = Job::HandOver;
    job_->worker.CallbackData = job_.get();
    job_->worker.Start();
}

// Makes room for what has been read: the folder's former files go, and its layers are those of its layer
// file.
TCapasPolilineasMain& TVecBalizasPOIs::Renew(const PoiFolders& read, bool cameras) {
    // Runs backwards, as each removal moves the later ones down. Slots without a file are only
    // taken out of the list, and files of the other folder are kept.
    for (int i = Numero(); i-- > 0;)
        if (!Existe(i))
            list.Elimina_sinDelete(i);
        else if (list[i].IsRadar() == cameras)
            Elimina(i);
    // Keeps the ticks changed since the last saving before the set can be replaced below. By now
    // no file of this folder is left that points to its layers.
    SaveLayers();
    auto& layers = cameras ? cameraLayers_ : poiLayers_;
    const TStringNomFitx file = TStringNomFitx(read.path)
                                << (cameras ? "Radars.vlayb" : "PersonalPOIs.vlayb");
    if (!layers || layers->nombre.View() != file.View())
        layers = std::make_unique<FolderLayers>(this, file, cameras);
    return *layers;
}

void TVecBalizasPOIs::TakePois(PoiFolders& read) {
    AddCategory(*this, read, Renew(read, false));
    // Matching has set counts and icons anew; that isn't a change by the user, so the set counts
    // as saved.
    poiLayers_->TeGuarde();
}

void TVecBalizasPOIs::TakeCameras(PoiFolders& read) {
    {
        LayerMatcher matcher(Renew(read, true));
        for (auto& file : read.files) {
            const DString name = file->nombre.nom_fitx_sinext();
            // Names without a known abbreviation get a layer of their own name and are added at
            // the end.
            const auto* category = std::ranges::find_if(kCameraCategories, [&](const auto& c) {
                return name.SubString(1).strstr(c.abbreviation) >= 0;
            });
            const bool known = category != std::end(kCameraCategories);
            matcher.Link(*file, known ? DString(category->layer) : name);
            DString message;
            Anyade(*file.release(), message, known ? category->position : -1);
        }
    }
    cameraLayers_->TeGuarde();
}

void TVecBalizasPOIs::SaveLayers() {
    // A set is marked as saved only if writing succeeded; otherwise it stays modified and the next
    // call tries again.
    for (TCapasPolilineasMain* layers : {poiLayers_.get(), cameraLayers_.get()})
        if (DString error; layers && layers->Modificado() && layers->GravateI(error, nullptr))
            layers->TeGuarde();
}

// ---- Showing them

void TVecBalizasPOIs::Pinta(IDCcoord& idc) {
    constexpr int kView3D = 2;
    if (idc.modo == kView3D) return;
    for (TBalizas& file : list)
        if (static_cast<TBalizasPOIs&>(file).IsSwitchedOn() &&
            (!file.IsRadar() || Config->TiempoReal.ShowRADAR_alert))
            file.Pinta_(idc, false, nullptr);
}

// Category 0 lists the top layers, and a number that isn't found gives nothing. Below a category
// that has points, empty layers are left out; if it has none at all, they are listed all the same.
// Points come from the first file tied to the category's own layer.
void TVecBalizasPOIs::GetProximityPOIS(const TPuntoCoord& point, int category, VectorP<TGeoCode>& places,
                                       VectorP<TElementoGPS>& categories) {
    TCapaPolilineas* asked = poiLayers_ && category ? poiLayers_->Busca(category) : nullptr;
    if (TCapasPolilineas* below = asked ? asked->subcapas.get() : category ? nullptr : poiLayers_.get())
        for (TCapaPolilineas& layer : below->lista)
            if (!asked || !asked->NumEntidadesTotal() || layer.NumEntidadesTotal()) categories.Anyade(layer);
    for (TBalizas& file : list)
        if (auto& pois = static_cast<TBalizasPOIs&>(file); asked && pois.Layer() == asked)
            return pois.GetProximityPOIS(point, places);
}

int TVecBalizasPOIs::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    // A caller who asks for a certain type gets the files from the base class; the tree, which
    // asks for none, gets the layer sets that have something in them.
    if (p && p->tipo != OBJ_None) return TVecBalizas::ObtenHijos_Adv(children, p);
    for (TCapasPolilineasMain* layers : {poiLayers_.get(), cameraLayers_.get()})
        if (layers && layers->TieneHijos()) children.Anyade(layers);
    return children.Numero();
}

bool TVecBalizasPOIs::Busca_Elemento_GPS(const TElementoGPS& e) const {
    for (const TCapasPolilineasMain* layers : {poiLayers_.get(), cameraLayers_.get()})
        if (layers && (layers == &e || layers->Busca_Elemento_GPS(e))) return true;
    return TVecBalizas::Busca_Elemento_GPS(e);
}

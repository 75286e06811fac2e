// Which plug-in serves a file, what the file dialogs offer, and how the lower floors learn of both.
#include "drawing/DrawingHooks.h"
#include "elements/filetypes/FileTypes.h"
#include "formats/PlugInTracks.h"
#include "mapindex/host/TFormatMapaPlugIn.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "mapindex/host/TVisorPlugInRasters.h"
#include "polylines/convert/DrawingFiles.h"
#include "settings/TConfig.h"

namespace {

using Type = TTipotFitxPlugIn;

auto TypesOf(const TListaMapasPlugIn& list, std::initializer_list<int> kinds) {
    std::vector<Type> found;
    for (int i = 0; const TFormatMapaPlugIn* plugIn = list.PlugIn(i); i++)
        for (const int kind : kinds)
            std::ranges::copy_if(plugIn->types, std::back_inserter(found),
                                 [&](const Type& t) { return t.kind == kind; });
    return found;
}

bool IsHidden(const Type& type) { return type.description[0] == '$'; }

void Offer(const Type& type, TVecDatosSubtipo& formats, DString& filter, const char* folder = "") {
    formats.AddPlugIn(type.description, type.extension, folder, filter);
}

}  // namespace

int TListaMapasPlugIn::Serving(int kind, const TStringNomFitx& file, bool writing) const {
    const DString extension = file.extension();
    const std::shared_lock lock(mutex_);
    for (size_t i = 0; i < plugIns_.size(); i++)
        if (plugIns_[i]->Serves(kind, extension, writing)) return int(i);
    return -1;
}

bool TListaMapasPlugIn::EsFicheroRaster(const TStringNomFitx& file, bool writing) const {
    return Serving(PLUGIN_TYPE_Raster, file, writing) >= 0 || EsFicheroDEMp(file);
}

void TListaMapasPlugIn::GetListaFormatosRaster(TVecDatosSubtipo& formats, DString& filter,
                                               bool writing) const {
    // Heights from a server come as cells of an image, too, but they are no picture.
    const auto isPicture = [this](const Type& type) {
        return !IsHidden(type) && !EsFicheroDEMp(DString("any.") << type.extension);
    };
    for (const Type& type : TypesOf(*this, {PLUGIN_TYPE_Raster}))
        if (type.writable || (!writing && isPicture(type))) Offer(type, formats, filter);
}

void TListaMapasPlugIn::GetListaFormatosMapas(TVecDatosSubtipo& formats, DString& filter,
                                              bool onlyImages) const {
    const auto isImage = [this](const Type& type) {
        return type.kind == PLUGIN_TYPE_CalibratedMap &&
               Serving(PLUGIN_TYPE_VectorMap, DString("any.") << type.extension) < 0;
    };
    for (const Type& type : TypesOf(*this, {PLUGIN_TYPE_CalibratedMap, PLUGIN_TYPE_FastVectorMap}))
        if (!IsHidden(type) && (!onlyImages || isImage(type)))
            Offer(type, formats, filter, Config->GetDirMapas());
}

void TListaMapasPlugIn::GetListaFormatosDEM(TVecDatosSubtipo& formats, DString& filter) const {
    for (const Type& type : TypesOf(*this, {PLUGIN_TYPE_Elevation, PLUGIN_TYPE_RemoteElevation}))
        Offer(type, formats, filter);
}

void TListaMapasPlugIn::GetListaFormatosTrack(TVecDatosSubtipo& formats, DString& filter,
                                              bool writing) const {
    for (const Type& type : TypesOf(*this, {PLUGIN_TYPE_Track}))
        if (type.writable || !writing) Offer(type, formats, filter);
}

void TListaMapasPlugIn::GetListaFormatosWpts(TVecDatosSubtipo& formats, DString& filter, bool writing) const {
    for (const Type& type : TypesOf(*this, {PLUGIN_TYPE_Waypoints}))
        if (type.writable || !writing) Offer(type, formats, filter);
}

void TListaMapasPlugIn::GetListaFormatosMapasVectImport(TVecDatosSubtipo& formats, DString& filter) const {
    for (const Type& type : TypesOf(*this, {PLUGIN_TYPE_VectorMap}))
        if (formats.Busca_Por_Extension(DString("any.") << type.extension) < 0) Offer(type, formats, filter);
}

void TListaMapasPlugIn::GetListaProtocolos(VectorS<DString>& protocols) const {
    for (const Type& type : TypesOf(*this, {PLUGIN_TYPE_Protocol}))
        protocols.Anyade(DString(type.description) << "|" << type.extension);
}

TFormatMapaPlugIn* TListaMapasPlugIn::GetPlugInComm(const char* protocol) const {
    for (TFormatMapaPlugIn* plugIn : All())
        for (const Type& type : plugIn->types)
            if (type.kind == PLUGIN_TYPE_Protocol && type.description == protocol) return plugIn;
    return nullptr;
}

void TListaMapasPlugIn::FillHooks() {
    using List = TListaMapasPlugIn;
    PlugInFormatHooks& hooks = PlugInFormats;
    hooks.GetListaFormatosTrack = std::bind_front(&List::GetListaFormatosTrack, this);
    hooks.GetListaFormatosWpts = std::bind_front(&List::GetListaFormatosWpts, this);
    hooks.GetListaFormatosRaster = std::bind_front(&List::GetListaFormatosRaster, this);
    hooks.GetListaFormatosDEM = [this](auto& formats, auto& filter, bool) {
        GetListaFormatosDEM(formats, filter);
    };
    hooks.GetListaFormatosMapas = std::bind_front(&List::GetListaFormatosMapas, this);
    hooks.GetListaFormatosMapasVectImport = [this](auto& formats, auto& filter, bool) {
        GetListaFormatosMapasVectImport(formats, filter);
    };

    const auto serves = [this](int kind) {
        return [this, kind](const TStringNomFitx& file) { return Serving(kind, file) >= 0; };
    };
    hooks.EsFicheroTrack = serves(PLUGIN_TYPE_Track);
    hooks.EsFicheroWpts = serves(PLUGIN_TYPE_Waypoints);
    hooks.EsFicheroMapa = serves(PLUGIN_TYPE_CalibratedMap);
    hooks.EsFicheroVectImport = serves(PLUGIN_TYPE_VectorMap);
    hooks.EsFicheroVectFast = serves(PLUGIN_TYPE_FastVectorMap);
    hooks.EsFicheroDEMf = serves(PLUGIN_TYPE_Elevation);
    hooks.EsFicheroDEMp = serves(PLUGIN_TYPE_RemoteElevation);

    PlugInTracks.Lee_Track = std::bind_front(&List::Lee_Track, this);
    PlugInTracks.Guarda_Track = std::bind_front(&List::Guarda_Track, this);
    SaveDrawingByPlugIn = std::bind_front(&List::Guarda_Vectorial_Import, this);

    DrawingHooks.EsFicheroRaster = std::bind_front(&List::EsFicheroRaster, this);
    DrawingHooks.Guarda_Raster = std::bind_front(&List::Guarda_Raster, this);
    DrawingHooks.NewPlugInReader = [] { return std::make_unique<TVisorPlugInRasters>(); };
    DrawingHooks.Usar_Cache_Params = [](TVisorGrandesBitmaps& reader, CellCacheParams& params) {
        const auto* own = dynamic_cast<TVisorPlugInRasters*>(&reader);
        return own && own->Usar_Cache_Params(params);
    };
}

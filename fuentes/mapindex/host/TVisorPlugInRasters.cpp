/*
 * Reads zones of a raster through the plug-in that serves it, and writes rasters in stripes. Abre
 * fills map_ and wishes_; from then on Lee_Zona_Ex may run in several threads, each holding a
 * Turn, while the palette and cache queries answer from wishes_ or from the first zone read. The
 * mutex guards the count of running zones and the kept palette, but not opening and closing, so no
 * zone may be in progress during Abre or Deletea. Writing has its own state in saving_: CreateBig,
 * then SaveNextLines, then CloseSaving.
 */
#include "mapindex/host/TVisorPlugInRasters.h"

#include "base/TMonitorProc.h"
#include "drawing/DrawingHooks.h"
#include "geocoding/TGeoCode.h"
#include "mapindex/host/TListaMapasPlugIn.h"

// One of the zones that the plug-in serves at a time. Who cancels the wait gets none.
class TVisorPlugInRasters::Turn {
public:
    Turn(TVisorPlugInRasters& reader, TMonitorProc* monitor) : reader_(reader) {
        constexpr std::chrono::milliseconds kCancelPoll(100);
        std::unique_lock lock(reader.mutex_);
        // Wakes when a zone ends, or after 100 ms to look for a cancel. At least one zone is let
        // in: with parallelZones at 0 the limit is 1, with 3 the fourth waits.
        while (!reader.zoneEnded_.wait_for(lock, kCancelPoll, [&] {
            return reader.runningZones_ < std::max(reader.wishes_.parallelZones, 1);
        })) {
            // Released while the monitor works, because a zone that ends needs the mutex to give
            // its place back.
            lock.unlock();
            TMonitorProc::Incre(monitor, 0);  // the window of who waits goes on
            if (TMonitorProc::HayStop(monitor)) return;
            lock.lock();
        }
        // The lock is still held since the test, so two threads can't take the same last place.
        reader.runningZones_++;
        came = true;
    }
    ~Turn() {
        // Who was cancelled has not been counted and must not lower the count.
        if (!came) return;
        const std::lock_guard lock(reader_.mutex_);
        reader_.runningZones_--;
        // One place became free, so one waiter is enough. Should it miss the call, the poll finds
        // the place within 100 ms.
        reader_.zoneEnded_.notify_one();
    }

    bool came = false;

private:
    TVisorPlugInRasters& reader_;
};

TVisorPlugInRasters::~TVisorPlugInRasters() {
    // A saving that nobody closed is ended as cancelled.
    if (DString ignored; saving_) TVisorPlugInRasters::CloseSaving(true, ignored, nullptr);
    TVisorPlugInRasters::Deletea();
}

bool TVisorPlugInRasters::Abre(const TStringNomFitx& name, DString& error, bool, const char* options,
                               TMonitorProc* monitor) {
    // Whatever the name: another file needs Deletea first.
    if (open_) return true;
    map_ = {};
    // A new client for each opening; map_ just points to it, so it must outlive the plug-in's use
    // of map_.
    map_.internet = &internet_.emplace();
    if (!ListaMapasPlugIn->AbreRaster(name, map_, wishes_, error, options, monitor)) {
        Deletea();
        return false;
    }
    width = map_.width, height = map_.height;
    name_ = name;
    return open_ = true;
}

void TVisorPlugInRasters::Deletea() {
    // The plug-in closes first, while its client still exists. This also runs after a failed Abre
    // and from the destructor, so CierraRaster has to accept a map that is not open.
    ListaMapasPlugIn->CierraRaster(map_);
    map_.internet = nullptr;
    internet_.reset();
    firstPalette_.clear();
    open_ = false;
}

bool TVisorPlugInRasters::Lee_Zona_Ex(const TRectIG& source, const TRectIG& target, TParamsSubTDib& params) {
    if (!params.dib) {
        params.texto_error = "params.dib==NULL !";
        return false;
    }
    const int columns = target.right - target.left, rows = target.bottom - target.top;
    // An empty or reversed target, such as left 10 and right 10, fails without a text.
    if (columns <= 0 || rows <= 0) return false;

    TDibIG separate;
    // Lasts until the return, so the palette and the swap below still belong to the turn.
    const Turn turn(*this, params.monitor);
    if (!turn.came || !ListaMapasPlugIn->AbreZona(map_, source, columns, rows,
                                                  params.byCopy ? separate : *params.dib, params))
        return false;
    // Before the swap, after which `separate` holds the caller's old picture. With byCopy a failed
    // read leaves that picture untouched.
    KeepPalette(params.byCopy ? separate : *params.dib);
    if (params.byCopy) params.dib->Swap(separate);
    params.pintado = 1;
    return true;
}

void TVisorPlugInRasters::KeepPalette(const TDibIG& zone) {
    constexpr int kDeepestPalette = 8;
    if (!zone.mem || map_.bitsPerPixel > kDeepestPalette || !wishes_.constantPalette) return;
    const uint32_t* colours = zone.TDibIG::GetPallete();
    const std::lock_guard lock(mutex_);
    // Filled once and then left alone until Deletea, because GetPallete hands out a pointer into
    // it that is used after the lock is gone. A zone delivered in another depth than the map's is
    // not taken.
    if (colours && firstPalette_.empty() && zone.TDibIG::Bits_Per_Pixel() == map_.bitsPerPixel)
        firstPalette_.assign(colours, colours + zone.TDibIG::GetNumColorsPallete());
}

const uint32_t* TVisorPlugInRasters::GetPallete() const {
    // The plug-in's own palette goes before the one kept from a zone; GetNumColorsPallete must
    // choose in the same way, or count and colours would not match.
    if (!wishes_.palette.empty()) return wishes_.palette.data();
    const std::lock_guard lock(mutex_);
    return firstPalette_.empty() ? nullptr : firstPalette_.data();
}

int TVisorPlugInRasters::GetNumColorsPallete() const {
    const std::lock_guard lock(mutex_);
    return wishes_.palette.empty() ? int(firstPalette_.size()) : wishes_.colours;
}

bool TVisorPlugInRasters::Usar_Cache_Params(CellCacheParams& params) const {
    // Without a cache the parameters stay as the caller set them.
    if (!wishes_.cache) return false;
    params.useThreads = wishes_.multithread;
    params.quality = wishes_.quality;
    params.celda_ancho = wishes_.cellWidth, params.celda_alto = wishes_.cellHeight;
    params.progressBars = params.muestra_error = wishes_.progressBars;  // else what lies behind shows through
    params.bordes_cortados = wishes_.cutsBorder;
    params.max_threads = wishes_.parallelZones;
    params.usa_cache_disco = wishes_.diskCache;
    return true;
}

bool TVisorPlugInRasters::Get_Escala_Capas(VectorS<double>& scales) {
    for (const double scale : wishes_.layerScales) scales.Anyade(scale);
    return !wishes_.layerScales.empty();
}

bool TVisorPlugInRasters::Lee_Extra_Texto(DString& calibration, DString& error) {
    // Asks by file name and not through map_, so it depends on an Abre that succeeded before.
    return ListaMapasPlugIn->GetCalibracionMapa(name_, calibration, error);
}

bool TVisorPlugInRasters::TieneCopyright(int& n, DString& text, TCopyrightData**, int& count) {
    n = count = 0;
    text = wishes_.copyrightText;
    // A text alone is enough, even where the plug-in does not set the mark.
    return wishes_.copyright || text.strlen();
}

// ---- Writing

bool TVisorPlugInRasters::Coords_a_Geocode(const TPuntoCoord& point, double, TGeoCode& address, int) {
    // When this fails, the street may hold the reason instead of a place.
    return ListaMapasPlugIn->PlaceName(map_, point, address.street);
}

bool TVisorPlugInRasters::CreateBig(const TStringNomFitx& name, int imageWidth, int imageHeight, int& bits,
                                    int count, const uint32_t* palette, double scale,
                                    const DString& calibration, bool& flag, int& second, int& first,
                                    int& rowOrder, DString& error, TMonitorProc*) {
    // Copied into a member, because the record in saving_ is used beyond this call and the
    // caller's string may be gone by then.
    savedCalibration_ = calibration;
    saving_ = TDatosSaveDibPlugIn{.width = imageWidth,
                                  .height = imageHeight,
                                  .bitsPerPixel = bits,
                                  .colours = count,
                                  .palette = palette,
                                  .firstValue = first,
                                  .secondValue = second,
                                  .callerValue = float(scale),
                                  .calibration = savedCalibration_};
    if (!ListaMapasPlugIn->Save_Raster_Create(name, *saving_, error)) {
        // Without a record, later stripes and the closing answer false, and the destructor has
        // nothing to cancel.
        saving_.reset();
        return false;
    }
    // These parameters go both ways: `bits` comes in as the picture's depth and leaves as the one
    // the plug-in wants. Note that `second` stands before `first` in the parameter list.
    first = saving_->firstValue, second = saving_->secondValue;
    rowOrder = saving_->wantedRowOrder;
    bits = saving_->wantedBitsPerPixel;
    flag = saving_->resultFlag;
    return true;
}

bool TVisorPlugInRasters::SaveNextLines(TDibIG& stripe, DString& error, TMonitorProc* monitor) {
    return saving_ && ListaMapasPlugIn->Save_Raster_AddLines(*saving_, stripe, error, monitor);
}

bool TVisorPlugInRasters::CloseSaving(bool cancel, DString& error, TMonitorProc* monitor) {
    const bool closed = saving_ && ListaMapasPlugIn->Save_Raster_Close(*saving_, cancel, error, monitor);
    // Dropped even if the closing failed, so that the destructor doesn't close a second time.
    saving_.reset();
    return closed;
}

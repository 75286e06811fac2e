// Raster maps through plug-ins: opening, zones, calibrations, writing.
#include "base/TRegistra.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/host/Channels.h"
#include "mapindex/host/TAdvancedDatosDibPlugIn.h"
#include "mapindex/host/TFormatMapaPlugIn.h"
#include "mapindex/host/TListaMapasPlugIn.h"

namespace {

// Up to 15 bits per pixel `coloursOrLayout` can stay 0; above that it must name a pixel layout.
// Pictures of 48 bits are cut to 24 before they are handed on.
constexpr int kDeepestPalette = 15, kWordsPerColour = 48;

// commandContext is the list that AbreRaster stored in the map. Without a handler every command is
// answered with 0.
int EvOnExecCommand(TDatosDibPlugIn* map, int command, const char* parameter) {
    const auto& handler = static_cast<TListaMapasPlugIn*>(map->commandContext)->commandHandler;
    return handler ? handler(0, command, parameter) : 0;
}

// A plug-in calls this from inside Abre_Zona to get memory to draw in. The bitmap is the caller's
// target, so what is drawn there needs no further copy.
int CallbackCreateDIB(TDatosZonaPlugIn* zone) {
    TDibIG& bitmap = *static_cast<TDibIG*>(zone->hostBitmap);
    // A zone of 24 bits with 0 here gets the default layout; one of 8 bits keeps its 0.
    if (zone->bitsPerPixel > kDeepestPalette && !zone->coloursOrLayout)
        zone->coloursOrLayout = PLUGIN_LAYOUT_Default;
    const bool made =
        bitmap.Crea(zone->width, zone->height, zone->bitsPerPixel, zone->coloursOrLayout, zone->palette);
    zone->pixels = made ? bitmap.GetBits() : nullptr;
    // The answer is the length of a row in bytes, or 0 when the bitmap couldn't be made.
    return zone->pixels ? zone->rowBytes = bitmap.LineSizeBytes() : 0;
}

// The name with the extension that the options ask it to be read as.
TStringNomFitx ChoosingName(TStringNomFitx file, const char* options) {
    constexpr std::string_view kKey = "/ftype=";
    // Null options leave the name as it is. With "/ftype=tif;..." the type ends at the semicolon,
    // so the extension becomes tif. AbreRaster uses this name only to choose the plug-in and still
    // opens the real file.
    if (const char* type = options ? std::strstr(options, kKey.data()) : nullptr) {
        type += kKey.size();
        file.Cambia_Ext(DString(type, int(std::strcspn(type, ";\r"))));
    }
    return file;
}

// A broken server must not flood the log.
void LogZoneFailure(const DString& error) {
    constexpr int kMostLogged = 19;
    static std::atomic<int> logged = 0;
    // The first comparison stops the counter from growing for ever; the second settles races. If
    // two threads both see 18, one takes 18 and logs, the other takes 19 and doesn't.
    if (error.strlen() && logged < kMostLogged && logged++ < kMostLogged) RegistraComun(error, true);
}

// Stands in for a zone where the plug-in says there is no image, so that the map shows plain grey
// there instead of an error.
bool MakeBlankZone(TDibIG& target) {
    constexpr int kSide = 16, kDepth = 16;
    if (!target.Crea(kSide, -kSide, kDepth, PLUGIN_LAYOUT_565)) return false;
    target.SetAllPixels(TColoresIG::LtGray);
    return true;
}

// Leaves the error as it was unless the file starts like a web page.
void TellErrorPage(const TStringNomFitx& file, DString& error) {
    constexpr size_t kOpening = 6, kSkipped = 8, kShown = 40;
    TFicheroZKV page;
    // Filled with zeros first, so after a short file the rest still ends the text that is shown.
    std::string start(kOpening + kSkipped + kShown, '\0');
    if (!page.Abre(file, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary)) return;
    page.ReadUpTo(start.data(), std::ssize(start));
    // "<h" must begin among the first 6 characters, which lets a page start with a line break or a
    // few stray bytes. What is shown starts at character 14 and has at most 40.
    if (start[0] == '<' || start.find("<h") < kOpening)
        error = DString("html error: ") << &start[kOpening + kSkipped];
}

void TurnAsNamed(const TStringNomFitx& file, TDibIG& picture) {
    constexpr std::string_view kMark = "rotated";
    const DString name = file.nom_fitx_ext();
    const int mark = name.strstr(kMark.data());
    // The letter right after the mark gives the turn: in "tile_rotatedE.png" the mark is at 5, and
    // 5 + 7 = 12 is the E. A name without the mark counts as N, which turns nothing.
    const char direction = mark < 0 ? 'N' : name[mark + kMark.size()];
    TDibIG turned;
    // The swap waits for a successful turn; if it fails, the picture stays as it was read.
    if ((direction == 'E' || direction == 'S' || direction == 'W') &&
        turned.Copia_Girando_NSEW(picture, direction, TColoresIG::Black, true, TColoresIG::Black))
        picture.Swap(turned);
}

// The file goes to the cache that the request names, or is deleted.
bool TakeZoneFile(const TDatosZonaPlugIn& zone, TDibIG& target, TParamsSubTDib& params) {
    // The name sits in a fixed array that it may fill to the last byte, so its length is bounded
    // by the array and not by a terminator.
    const TStringNomFitx file(zone.file, int(strnlen(zone.file, sizeof zone.file)));
    TDibIGformat picture;
    const bool read = picture.Lee(file, params.texto_error, params.monitor, "/notiles");
    if (read) {
        if (picture.Bits_Per_Pixel() == kWordsPerColour) picture.ConvertDIB_48_24();
        target.Swap(picture);
        TurnAsNamed(file, target);
        // A height of -1 is a signal about the direction of the rows, not a size.
        if (zone.height == -1) target.SetYDirection(false);
    } else {
        // Logged before the text is replaced: the log keeps the detailed reason, while the user
        // gets the general sentence or the start of the server's page.
        LogZoneFailure(params.texto_error);               // which names the temporary file
        params.texto_error = PtrIdiomaDef->Mapas[22507];  // "What the server sent isn't a picture."
        TellErrorPage(file, params.texto_error);
    }
    if (read && params.fitx_cache && params.fitx_cache->strlen()) {
        // The delivered file decides the extension, and the caller sees the changed name through
        // fitx_cache.
        params.fitx_cache->Cambia_Ext(file.extension());
        params.guardado_cache = TFitxUtils::Crea_Carpeta(*params.fitx_cache, true) &&
                                TFitxUtils::Move_File(file, *params.fitx_cache);
    }
    // Runs after a failed read too, so no temporary file is left behind. It relies on AbreZona
    // having set guardado_cache to false at its start.
    if (!params.guardado_cache) TFitxUtils::Delete_File(file);
    return read;
}

// Rows as a plug-in takes them: blue first, as they are in memory, whether or not the picture knows.
bool ConvertRows(const TDibIG& rows, const TDatosSaveDibPlugIn& saving, TDibIG& converted) {
    // Works on a copy, so the caller's rows keep their depth and direction.
    if (!converted.Asigna(rows)) return false;
    if (converted.Bits_Per_Pixel() != saving.wantedBitsPerPixel)
        converted.ConvertDIB_Bits(saving.wantedBitsPerPixel);
    converted.SetYDirection(saving.wantedRowOrder > 0);
    // No pixels means that the conversion failed; Save_Raster_AddLines reports that as lack of
    // memory.
    return converted.GetBits() != nullptr;
}

}  // namespace

// Chooses the plug-in by extension, lends it this call's texts and monitor through `map`, and
// afterwards reads the option lines it wrote into `wishes`. Those lines are read even when opening
// failed.
bool TListaMapasPlugIn::AbreRaster(const TStringNomFitx& file, TDatosDibPlugIn& map,
                                   TAdvancedDatosDibPlugIn& wishes, DString& error, const char* options,
                                   TMonitorProc* monitor) {
    const int index = Serving(PLUGIN_TYPE_Raster, ChoosingName(file, options));
    const TFormatMapaPlugIn* plugIn = PlugIn(index);
    if (!plugIn) return Fail(error, kNoPlugInForExtension);

    TStringPlugInPriv lines, reason;
    TMonitorProcessPlugInPriv2 progress(monitor);
    // AbreZona, PlaceName and CierraRaster find the plug-in again by this index, so it must stay
    // in the map until it is closed.
    map.plugInIndex = index;
    map.optionLines = &lines;
    map.commandContext = this;
    map.EvOnExecCommand = EvOnExecCommand;
    map.options = options;
    map.monitor = &progress;
    bool opened = false;
    try {
        opened = plugIn->entry.Abre_Raster(plugIn->InItsCodepage(file), &map, &reason);
    } catch (...) {
        reason.text = "Exception in VarnoPlugIn_Abre_Raster";
    }
    // These point to locals or to the caller's arguments, while the map lives on. The command
    // callback and its context stay set for later calls.
    map.optionLines = nullptr, map.options = nullptr, map.monitor = nullptr;

    // A name with this mark succeeds whatever the plug-in answered, and returns before any error
    // text or wishes are taken over.
    if (file.strstr("_INITPARAMS_") >= 0) return true;
    // A plug-in may give a text and still open the map, so callers must go by the result and not
    // by whether `error` is empty.
    if (reason.text.strlen()) error = InOwnWords(reason.text);
    wishes.Lee(lines.text);
    return opened;
}

// The plug-in can deliver in two ways: by drawing in `target` through CallbackCreateDIB, or by
// naming a picture file that TakeZoneFile then reads. It can also answer that there is no image,
// which counts as success.
bool TListaMapasPlugIn::AbreZona(TDatosDibPlugIn& map, const TRectIG& rect, int width, int height,
                                 TDibIG& target, TParamsSubTDib& params) const {
    params.guardado_cache = false;
    const TFormatMapaPlugIn* plugIn = PlugIn(map.plugInIndex);
    if (!plugIn) return false;

    TDatosZonaPlugIn zone{
        .hostBitmap = &target, .CallbackCreateDIB = CallbackCreateDIB, .callerFlag = params.zone_flag};
    TMonitorProcessPlugInPriv2 progress(params.monitor);
    params.texto_error = "";
    int answer = PLUGIN_ZONE_Failed;
    // CallPlugIn only learns whether the call failed; `answer` keeps which of the other outcomes
    // it was. An exception leaves it at PLUGIN_ZONE_Failed.
    if (!CallPlugIn(params.texto_error, "Exception in AbreZona", [&](TStringPlugIn* err) {
            answer = plugIn->entry.Abre_Zona(&map, rect.left, rect.right, rect.top, rect.bottom, &width,
                                             &height, &zone, err, &progress);
            return answer != PLUGIN_ZONE_Failed;
        })) {
        LogZoneFailure(params.texto_error);
        return false;
    }
    if (answer == PLUGIN_ZONE_Delivered && zone.file[0]) return TakeZoneFile(zone, target, params);

    params.dato_fuente = zone.value;
    if (answer == PLUGIN_ZONE_NoImage) return MakeBlankZone(target);
    // This is the case where the plug-in drew directly in the target, so the depth is the one it
    // asked the callback for.
    if (target.Bits_Per_Pixel() == kWordsPerColour) target.ConvertDIB_48_24();
    return answer == PLUGIN_ZONE_Delivered;
}

void TListaMapasPlugIn::CierraRaster(TDatosDibPlugIn& map) const {
    constexpr int kClosingWarning = 9001;
    if (const TFormatMapaPlugIn* plugIn = PlugIn(map.plugInIndex)) {
        try {
            plugIn->entry.Cierra_Raster(&map);
        } catch (...) {
            // An exception becomes a warning, so the map is still marked as closed below.
            Warning_VarnoGPS(
                kClosingWarning,
                DString("Exception in ") << plugIn->nombre.nom_fitx_ext() << " VarnoPlugIn_Cierra_Raster", 1);
        }
    }
    // From here on the map belongs to no plug-in, so closing it again does nothing.
    map.plugInIndex = -1;
}

bool TListaMapasPlugIn::GetCalibracionMapa(const TStringNomFitx& file, DString& calibration,
                                           DString& error) const {
    const TFormatMapaPlugIn* plugIn = PlugIn(Serving(PLUGIN_TYPE_CalibratedMap, file));
    // A plug-in for calibrated maps goes first; one that only opens the extension as a raster is
    // the second choice.
    if (!plugIn) plugIn = PlugIn(Serving(PLUGIN_TYPE_Raster, file));
    if (!plugIn) return Fail(error, kNoPlugInForExtension);
    if (!plugIn->entry.Lee_Calibracion) return Fail(error, "VarnoPlugIn_Lee_Calibracion not present");

    TStringPlugInPriv text, reason;
    bool read = false;
    try {
        read = plugIn->entry.Lee_Calibracion(plugIn->InItsCodepage(file), &text, &reason);
    } catch (...) {
        reason.text = "Exception in VarnoPlugIn_Lee_Calibracion";
    }
    if (plugIn->codepage) text.text.SetCodepage(plugIn->codepage, 0);
    // An empty text leaves the caller's calibration untouched.
    if (text.text.strlen()) calibration = text.text;
    if (reason.text.strlen()) error = InOwnWords(reason.text);
    // A failure always leaves some text, even when the plug-in gave no reason.
    if (!read && !error.strlen()) error = "Error in VarnoPlugIn_Lee_Calibracion";
    return read;
}

bool TListaMapasPlugIn::PlaceName(TDatosDibPlugIn& map, const TPuntoCoord& point, DString& text) const {
    constexpr int kCapacity = 1000;
    const TFormatMapaPlugIn* plugIn = PlugIn(map.plugInIndex);
    if (!plugIn || !plugIn->entry.GetLocalizacion) return false;
    int32_t request = PLUGIN_PlaceRequest;
    // The two spare zero bytes keep the name terminated even when the plug-in fills all 1000.
    char name[kCapacity + 2] = {};
    TStringPlugInPriv reason;
    bool found = false;
    // Lent for this one call. Both the normal path and the exception reach the line that clears
    // it, so the map never keeps a pointer to a dead local.
    map.placeRequest = &request;
    try {
        found = plugIn->entry.GetLocalizacion(&map, point.Lon(), point.Lat(), 0, 0, name, kCapacity, &reason);
        // On failure `text` holds an error message and not a place name, so callers must look at
        // the result.
        text = found ? DString(name, kCapacity) : DString("Err1 ") << reason.text;
    } catch (...) {
        text = "Err2 T-PlugIn::Coords_a_Geocode";
    }
    map.placeRequest = nullptr;
    return found;
}

// ---- Writing

bool TListaMapasPlugIn::Guarda_Raster(const TDibIG& picture, const TStringNomFitx& file, DString& error,
                                      TMonitorProc* monitor) const {
    // Once Save_Raster_Create has succeeded, Save_Raster_Close must follow even if writing the
    // rows failed, so that the plug-in can finish or drop its file.
    TDatosSaveDibPlugIn saving{.width = picture.Width(),
                               .height = picture.Height(),
                               .bitsPerPixel = picture.Bits_Per_Pixel(),
                               .colours = picture.GetNumColorsPallete(),
                               .palette = picture.GetPallete()};
    if (!Save_Raster_Create(file, saving, error)) return false;
    const bool written = Save_Raster_AddLines(saving, picture, error, monitor);
    DString ignored;
    // After a failed write the closing message goes to `ignored`, so the first error reaches the
    // user. Close stands before `written` in the condition because it must run in both cases.
    return Save_Raster_Close(saving, !written, written ? error : ignored, monitor) && written;
}

bool TListaMapasPlugIn::Save_Raster_Create(const TStringNomFitx& file, TDatosSaveDibPlugIn& saving,
                                           DString& error) const {
    saving.plugInIndex = Serving(PLUGIN_TYPE_Raster, file, true);
    const TFormatMapaPlugIn* plugIn = PlugIn(saving.plugInIndex);
    if (!plugIn)
        return Fail(error, Serving(PLUGIN_TYPE_Raster, file) >= 0 ? "This PlugIn cannot save images."
                                                                  : "There is No plugIn for this extension.");
    const EntryPoints& entry = plugIn->entry;
    // Checked once here; the later steps call these functions without testing them, so they need a
    // `saving` that came through this method.
    if (!entry.Save_Raster_Create || !entry.Save_Raster_AddLines || !entry.Save_Raster_Close)
        return Fail(error, "VarnoPlugIn_Save_Raster_xxx functions not present");
    // The picture's own depth is the default, and must be set before the call because the plug-in
    // may change it there. ConvertRows then follows it.
    saving.wantedBitsPerPixel = saving.bitsPerPixel;
    return CallPlugIn(error, "Exception in Save_Raster_Create", [&](TStringPlugIn* err) {
        return entry.Save_Raster_Create(plugIn->InItsCodepage(file), &saving, err);
    });
}

bool TListaMapasPlugIn::Save_Raster_AddLines(TDatosSaveDibPlugIn& saving, const TDibIG& rows, DString& error,
                                             TMonitorProc* monitor) const {
    TDibIG converted;
    if (!ConvertRows(rows, saving, converted)) return Fail(error, "Out of memory");
    // The sizes come from the converted copy, whose pixels the plug-in reads; `converted` must
    // therefore live until the call returns.
    TLinesPlugIn lines{.width = converted.Width(),
                       .rows = converted.Height(),
                       .bitsPerPixel = converted.Bits_Per_Pixel(),
                       .pixels = converted.GetBits()};
    TMonitorProcessPlugInPriv2 progress(monitor);
    return CallPlugIn(error, "Exception in Save_Raster_AddLines", [&](TStringPlugIn* err) {
        return PlugIn(saving.plugInIndex)->entry.Save_Raster_AddLines(&saving, &lines, &progress, err);
    });
}

// `failed` tells the plug-in that the rows didn't all arrive.
bool TListaMapasPlugIn::Save_Raster_Close(TDatosSaveDibPlugIn& saving, bool failed, DString& error,
                                          TMonitorProc* monitor) const {
    TMonitorProcessPlugInPriv2 progress(monitor);
    return CallPlugIn(error, "Exception in Save_Raster_Close", [&](TStringPlugIn* err) {
        return PlugIn(saving.plugInIndex)->entry.Save_Raster_Close(&saving, failed, &progress, err);
    });
}

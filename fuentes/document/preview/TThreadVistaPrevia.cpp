/*
 * Turns a file into a picture for a preview: a detached thread reads it into a Reading, and the
 * caller's thread draws from that once its done flag is set. Paint asks Nueva_Imagen, which starts
 * a new reading when the file or kind differs, shows a placeholder while it runs, and remembers
 * the look of a final picture so that an equal request needs no drawing. Readings that were given
 * up wait in a list until their threads end, because those threads still write into them. An open
 * element with unsaved changes skips the reading and is drawn directly.
 */
#include "document/preview/TThreadVistaPrevia.h"

#include <thread>

#include "base/Platform.h"
#include "base/TMonitorProc.h"
#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/preview/TFileThumbPaintVarno.h"
#include "drawing/bitmaps/TParamsSubTDib.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/fields/TCamposXML.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "geo/colours/PresetsFromFirst.h"
#include "settings/TConfig.h"

namespace {

constexpr TColorIG kBackground = TColoresIG::White;
constexpr float kMarginOfOnePoint = 500;  // metres
constexpr double kCompleteEnough = 0.999;
constexpr unsigned kPaintAsPreview = 4;
constexpr int kWarningStuckReader = 8001, kPatienceMs = 5000;

TRectIG RectOf(const TDibIG& dib) { return {0, 0, dib.Width(), std::abs(dib.Height())}; }

}  // namespace

// One file. All but the flags belongs to its thread until `done`.
struct TThreadVistaPrevia::Reading {
    TStringNomFitx file;
    ETipoArchivo kind;
    TMonitorProc stop;
    // Set last by the thread. Being atomic, it also makes the plain fields below visible to the
    // thread that sees it true.
    std::atomic<bool> done = false;

    bool failed = false;
    std::unique_ptr<TDibIGformat> image;
    VectorP<TElementoGPS> parts;  // of an exchange file
    std::unique_ptr<TElementoGPS> element;

    bool Lee_Archivo() {
        TMonitorProcHijo monitor(&stop, 1);  // a reader that starts it anew takes no cancel back
        const TElemsIO::Unattended askNothing;
        const PresetsFromFirst sameColours;
        DString error;
        // No name, or a folder: there is nothing to read, yet that is no failure, so a blank
        // picture comes out instead of the error one.
        if (!file.strlen() || TFitxUtils::Verifica_Existencia_Carpeta(file)) return true;
        const TTipoObjetoGPS type = TipoExtension(file, OBJ_None, kind, true);
        if (kind == TA_ImagenesImportar || type == OBJ_Photo) {
            image = std::make_unique<TDibIGformat>();
            if (!image->Lee(file, error, &monitor)) return false;
            image->DesOrienta();
            return true;
        }
        if (type == OBJ_Exchange) {
            if (!ReadParts(error, monitor)) return false;
        } else {
            element.reset(TDatos_VarnoGPS::CreaElementoGPS(type, nullptr));
            if (!element) return true;
            if (!element->Lee(file, error, &monitor)) return false;
            element->LeeImagen(false, error, &monitor, nullptr);
        }
        return true;
    }

    // Joins the parts into one element, so that DrawElement can treat the file like one that holds
    // a single element. When reading fails, element stays null.
    bool ReadParts(DString& error, TMonitorProc& monitor) {
        if (!TGestorGPXvarno().Lee(file, file, parts, error, &monitor)) return false;
        auto all = std::make_unique<TElementoGPSMultipleProps>();
        for (TElementoGPS& part : parts) {
            part.LeeImagen(false, error, &monitor, nullptr);
            all->elems.Anyade(part);
        }
        element = std::move(all);
        return true;
    }
};

TThreadVistaPrevia::TThreadVistaPrevia() = default;
TThreadVistaPrevia::~TThreadVistaPrevia() { Parate(); }

void TThreadVistaPrevia::Read(const TStringNomFitx& file, ETipoArchivo kind) {
    if (reading_) {
        reading_->stop.Cancelar();
        // Its thread may still be writing into it, so it is kept until done instead of being
        // deleted.
        cancelled_.push_back(std::move(reading_));
    }
    CamposXML.Init();  // readers look into it
    // A Look doesn't hold the file, so an equal one would pass the old picture off as this file's.
    final_.reset();
    reading_ = std::make_unique<Reading>();
    reading_->file = file;
    reading_->kind = kind;
    // The thread gets the bare Reading and not this object, so it can outlive the object as long
    // as the Reading stays.
    std::thread([reading = reading_.get()] {
        // An exception that left the thread's function would end the program.
        try {
            reading->failed = !reading->Lee_Archivo();
        } catch (...) {
            reading->failed = true;
        }
        // The last touch of the Reading: from here on the main thread may delete it.
        reading->done = true;
    }).detach();
}

bool TThreadVistaPrevia::Parate() {
    if (reading_) {
        reading_->stop.Cancelar();
        cancelled_.push_back(std::move(reading_));
    }
    for (const double start = GetTickCountAdvD(); GetTickCountAdvD() - start < kPatienceMs; Sleep(2)) {
        std::erase_if(cancelled_, [](const auto& reading) { return reading->done.load(); });
        if (cancelled_.empty()) return true;
    }
    Warning_VarnoGPS(kWarningStuckReader, "TThreadVistaPrevia::Parate() 5s tout", 1);
    // its thread uses it
    for (auto& stuck : std::exchange(cancelled_, {})) static_cast<void>(stuck.release());
    return false;
}

// The size is at least 1 x 1, also for an empty rect. Night vision is part of the look, so
// switching it draws the picture again.
TThreadVistaPrevia::Look TThreadVistaPrevia::LookOf(const TRectIG& rect, int mode, const TRectCoord& area) {
    return {std::max(rect.Ancho(), 1), std::max(rect.Alto(), 1), mode, area,
            Config->Windows.Vision_Nocturna != 0};
}

bool TThreadVistaPrevia::Nueva_Imagen(const TRectIG& rect, const TStringNomFitx& file, int mode,
                                      ETipoArchivo kind, const TRectCoord& area) {
    if (!reading_ || reading_->file.View() != file.View() || reading_->kind != kind) Read(file, kind);
    std::erase_if(cancelled_, [](const auto& reading) { return reading->done.load(); });
    const Look look = LookOf(rect, mode, area);
    if (final_ == look) return true;
    final_.reset();
    // As long as a picture isn't final, final_ stays empty and the next call draws again even for
    // an equal look.
    if (Draw(look)) final_ = look;
    picture_.ConvertDIB_32_24();
    return final_.has_value();
}

bool TThreadVistaPrevia::DrawOpen(TElementoGPS& open, const TRectIG& rect, const TRectCoord& area) {
    // picture_ is about to show something other than the file read, so a later Nueva_Imagen
    // mustn't take it for its own.
    final_.reset();
    const bool done = DrawElement(open, LookOf(rect, TFileThumbPaint::PREVIEW_Element, area));
    picture_.ConvertDIB_32_24();
    return done;
}

bool TThreadVistaPrevia::Draw(const Look& look) {
    // Comes before a look at the other results: until done is set they belong to the reader's
    // thread.
    if (!reading_->done) {
        Borra_Dib(look, IV_Cargando);
        return false;
    }
    if (reading_->failed)
        Borra_Dib(look, IV_Error);
    else if (reading_->element && look.mode == TFileThumbPaint::PREVIEW_Element)
        return DrawElement(*reading_->element, look);
    else
        Pinta_Dib(look, reading_->image.get());
    // An error is final too: asking for the same file again doesn't read it once more.
    return true;
}

bool TThreadVistaPrevia::DrawElement(TElementoGPS& element, const Look& look) {
    Borra_Dib(look, IV_Vacia);
    TRectCoord area = look.area;
    if (!area.filled) element.Incre_Extremos(area);
    if (!area.filled) return true;
    // One point has no width or height to fit the view to.
    if (area.Solo_1_Punto()) area.Expandete(kMarginOfOnePoint);

    TProyeccion projection;
    const bool ownProjection = element.GetProyeccion(projection);
    if (!ownProjection) projection.Set_Proyeccion(PROY_Mercator);
    IDC_VarnoGPS view;
    view.fixed_client = true;
    view.fixed_client_rect = RectOf(picture_);
    view.BeginPaint(picture_);
    view.Set_Proyeccion(projection);
    view.Set_Rect_Vista(area, true);
    if (!ownProjection) view.ZoomFora(nullptr);

    TParamsSubTDib progress;
    TTElementoGPS_Sels nothingSelected;
    nothingSelected.flags_pintar = kPaintAsPreview;
    element.Pinta_Elemento(view, &progress, &nothingSelected);
    view.EndPaint();
    // Parts still being loaded keep this below the limit, and the caller has to ask again.
    return progress.proporcion >= kCompleteEnough;
}

void TThreadVistaPrevia::Borra_Dib(const Look& look, EImagenVacia placeholder) {
    const char* name = placeholder == IV_Error ? "error.png" : "relojtierra.bmp";
    Pinta_Dib(look, placeholder == IV_Vacia ? nullptr : CacheBMP->Carga_DIB_symbols_internal(name));
}

void TThreadVistaPrevia::Pinta_Dib(const Look& look, const TDibIG* centred) {
    picture_.Crea(look.width, look.height);
    IDC idc;
    idc.BeginPaint(picture_);
    // Elements are drawn in the night's light colours.
    idc.Clear(centred || !look.atNight ? kBackground : TColoresIG::Black);
    if (const TRectIG source = centred ? RectOf(*centred) : TRectIG();
        centred && source.Ancho() > 0 && source.Alto() > 0) {
        // Shrinks but never enlarges: 800 x 400 in a look of 200 x 200 gives 0.25, so 200 x 100
        // with top at 50.
        const double scale =
            std::min({1.0, double(look.width) / source.Ancho(), double(look.height) / source.Alto()});
        // An image of 4000 x 2 at a scale of 0.05 would otherwise come out 0 high.
        const int width = std::max(int(source.Ancho() * scale), 1),
                  height = std::max(int(source.Alto() * scale), 1);
        const int left = (look.width - width) / 2, top = (look.height - height) / 2;
        idc.StretchDIBits_Transparent({left, top, left + width, top + height}, source, *centred);
    }
    idc.EndPaint();
}

// ---- The painter

TFileThumbPaintVarno::TFileThumbPaintVarno() : thread_(std::make_unique<TThreadVistaPrevia>()) {}
TFileThumbPaintVarno::~TFileThumbPaintVarno() = default;

bool TFileThumbPaintVarno::Paint(const TRectIG& rect, IDC& idc, const TStringNomFitx& file, int mode,
                                 const TRectCoord& area) {
    // In other modes the picture comes from the file, so the open element isn't asked for.
    TElementoGPS* const open = unsaved && mode == PREVIEW_Element ? unsaved(file) : nullptr;
    const bool final = open ? thread_->DrawOpen(*open, rect, area)
                            : thread_->Nueva_Imagen(rect, file, mode, ETipoArchivo(dialogKind), area);
    idc.StretchDIBits(rect, RectOf(thread_->Picture()), thread_->Picture());
    return final;
}

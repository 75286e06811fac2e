// Images that are larger than memory: what TDibIGformat answers through its reader, and how it writes them.
#include <cstdlib>

#include "base/TMonitorProc.h"
#include "drawing/DrawingHooks.h"
#include "drawing/imagefiles/TDibIGFragmenterGrandesBitmaps.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/translations/TIdiomaDef.h"

TDibIGformat::~TDibIGformat() { TDibIGformat::Deletea(); }

// Forgets the reader without freeing it, so an owned one has to be taken out first, as TakeReader
// does. Ownership goes back to true, which SetReader relies on.
void TDibIGformat::Init_NULLs() {
    largeImage = nullptr;
    owns_reader = true;
}

void TDibIGformat::SetReader(std::unique_ptr<TVisorGrandesBitmaps> reader) {
    // The pointer returned here is dropped at once, which frees the old reader if this object
    // owned it. The new one is owned from here on.
    TakeReader();
    largeImage = reader.release();
}

// Null when somebody else owns it.
std::unique_ptr<TVisorGrandesBitmaps> TDibIGformat::TakeReader() {
    // Has to be built before Init_NULLs, which wipes both fields that it depends on.
    std::unique_ptr<TVisorGrandesBitmaps> reader(owns_reader ? largeImage : nullptr);
    Init_NULLs();
    return reader;
}

void TDibIGformat::Deletea() {
    TakeReader();
    source_ = nullptr;
    TDibIG::Deletea();
}

// ---- Answers of the reader, or of the own pixels

const uint32_t* TDibIGformat::GetPallete() const {
    // EsDinamico decides here and in the methods below: with a reader the answers come from it,
    // otherwise from what TDibIG holds.
    return EsDinamico() ? largeImage->GetPallete() : TDibIG::GetPallete();
}

int TDibIGformat::GetNumColorsPallete() const {
    return EsDinamico() ? largeImage->GetNumColorsPallete() : TDibIG::GetNumColorsPallete();
}

int TDibIGformat::Width() const { return EsDinamico() ? largeImage->width : TDibIG::Width(); }

int TDibIGformat::Height() const { return EsDinamico() ? largeImage->height : TDibIG::Height(); }

int TDibIGformat::Bits_Per_Pixel() const {
    return EsDinamico() ? largeImage->Bits_Per_Pixel() : TDibIG::Bits_Per_Pixel();
}

TColorIG TDibIGformat::GetPixel(int x, int y) const {
    return EsDinamico() ? largeImage->GetPixel(x, y, 0) : TDibIG::GetPixel(x, y);
}

TColorIG TDibIGformat::GetPixel_Ex(int x, int y, TParamsSubTDib& params) const {
    return EsDinamico() ? largeImage->GetPixel_Ex(x, y, params) : TDibIG::GetPixel(x, y);
}

TColorIG TDibIGformat::GetPixelL(int x, int y, TParamsSubTDib& params) const {
    return EsDinamico() ? largeImage->GetPixelL(x, y, params) : TDibIG::GetPixel(x, y);
}

bool TDibIGformat::RecellImage(int a, int b) { return EsDinamico() && largeImage->RecellImage(a, b); }

void TDibIGformat::Aplica_Filtro(TFiltroDib* filter) {
    if (EsDinamico())
        largeImage->Aplica_Filtro(filter);
    else
        TDibIG::Aplica_Filtro(filter);
}

void TDibIGformat::ResetFiltro() {
    if (EsDinamico()) largeImage->ResetFiltro();
}

void TDibIGformat::SetTransparentColor(const TParansTransparentColor& params) {
    if (EsDinamico())
        largeImage->SetTransparentColor(params);
    else
        TDibIG::SetTransparentColor(params);
}

bool TDibIGformat::EsTransparente() const { return EsDinamico() && largeImage->EsTransparente(); }

long long TDibIGformat::MemoriaUsada() const {
    long long size = sizeof *this;
    if (EsDinamico()) size += largeImage->MemoriaUsada();
    return Es_Ok(15) ? size + TDibIG::MemoriaUsada() : size;
}

bool TDibIGformat::TieneCopyright(int& n, DString& text, TCopyrightData** data, int& count) const {
    n = 0;
    return EsDinamico() && largeImage->TieneCopyright(n, text, data, count);
}

int TDibIGformat::GetNumLevels() const { return EsDinamico() ? largeImage->GetNumLevels() : -1; }

// ---- Opening and cutting

bool TDibIGformat::Lee_GranBitmap(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, int mode,
                                  const char* options) {
    // The reader must have been set before this call. One that can't open the file is given up, so
    // the object doesn't go on answering for a file that isn't open.
    if (!EsDinamico() || !largeImage->Abre(name, error, true, options, monitor)) {
        TakeReader();
        return false;
    }
    // Mode 1 keeps the file open and mode 2 loads it whole; in other modes the reader's own advice
    // decides.
    if (mode != 2 && (mode == 1 || !largeImage->RecomendableLeerloTodo())) {
        // Genera_SubTdib2 refuses to cut from a reader without this mark.
        largeImage->attached = true;
        return true;
    }
    return Carga_GranBitmapEntero(name, error, monitor);
}

bool TDibIGformat::Carga_GranBitmapEntero(const TStringNomFitx&, DString& error, TMonitorProc* monitor) {
    if (!EsDinamico()) return false;
    TVisorGrandesBitmaps& reader = *largeImage;
    // This bitmap is the target, so it must stop answering through the reader before pixels
    // arrive: Width, for one, would still give the reader's. The reference is bound earlier
    // because TakeReader clears largeImage, and owned keeps an owned reader alive until the
    // return. This object has no reader afterwards, even when the reading fails.
    std::unique_ptr<TVisorGrandesBitmaps> owned = TakeReader();
    TParamsSubTDib params;
    params.dib = this;
    params.monitor = monitor;
    params.multithread = false;
    // The same rectangle serves as source and target, so nothing is scaled. The height can be
    // negative, hence abs.
    TRectIG all(0, 0, reader.width, std::abs(reader.height));
    if (reader.Lee_Zona_Ex(all, all, params)) return true;
    if (params.texto_error.strlen()) error = params.texto_error;
    return false;
}

bool TDibIGformat::Genera_SubTdib2(TRectIG& target, TRectIG& source, TParamsSubTDib& params) {
    if (!EsDinamico() || !largeImage->attached) {
        params.texto_error = "Genera_SubTdib2-err1";
        return false;
    }
    if (source.Ancho() <= 0 || source.Alto() <= 0) {
        params.texto_error = "Genera_SubTdib2-err2";
        return false;
    }
    // Each side is the smaller of the two: a source of 400 x 200 for a target of 100 x 300 gives
    // 100 x 200, starting at 0, 0. The caller gets this rectangle back in source, but only on
    // success.
    TRectIG result(0, 0, std::min(target.Ancho(), source.Ancho()), std::min(target.Alto(), source.Alto()));
    try {
        if (!largeImage->Lee_Zona_Ex(source, target, params)) {
            // What is still coming, or isn't asked for while the map is dragged, is no error.
            if (!params.texto_error.strlen() && !params.pending && !params.solo_buscar)
                params.texto_error = PtrIdiomaDef->DudazUZI[20805];  // "The file can't be read."
            return false;
        }
    } catch (...) {
        params.texto_error = "Exception in pVisorGrandesBitmaps->Lee_Zona_Ex";
        return false;
    }
    if (TFiltroDib* filter = largeImage->filtro; filter && params.dib) {
        // The filter writes to a second bitmap, which is swapped in on success. If it fails, the
        // unfiltered pixels stay and the cut still counts as done.
        TDibIG filtered;
        if (filter->Aplica_Filtro(*params.dib, filtered, nullptr, 1.0, params.monitor, params.tipo_filtro,
                                  nullptr))
            params.dib->Swap(filtered);
    }
    source = result;
    return true;
}

bool TDibIGformat::FragmentaEnCeldas() {
    constexpr int kCell = 256;
    if (EsDinamico() || !GetBits()) return false;
    auto reader = std::make_unique<TDibIGFragmenterGrandesBitmaps>(*this);
    CellCacheParams params;
    params.quality = 0.75;
    params.celda_ancho = params.celda_alto = kCell;
    params.progressBars = false;
    // Without the hook the fragmenter itself becomes the reader, with no cell cache, and params
    // goes unused.
    SetReader(DrawingHooks.NewCellCache ? DrawingHooks.NewCellCache(std::move(reader), params)
                                        : std::move(reader));
    DString error;
    largeImage->Abre({}, error, true, nullptr, nullptr);
    largeImage->attached = true;
    return true;
}

bool TDibIGformat::PrepareToPaint(int width, int height) {
    if (!nom_fitx.es_extension("svg") || width == Width() || height == std::abs(Height())) return true;
    DString options, error;
    options << " /x=" << width << " /y=" << height;
    // Reads the drawing again at the new size in a separate object, so a failed reading leaves
    // this one as it was.
    TDibIGformat again;
    if (!again.Lee2(nom_fitx, error, nullptr, options)) return false;
    std::swap(again.nom_fitx, nom_fitx);
    Swap(again);
    std::swap(again.largeImage, largeImage);
    // Has to travel with largeImage: again gives up the old reader at the end of the function, and
    // may free it only if this object owned it.
    std::swap(again.owns_reader, owns_reader);
    std::swap(again.source_, source_);
    return true;
}

// ---- Writing

bool TDibIGformat::CreateBig(const TStringNomFitx& name, int width, int height, int& bits, int count,
                             const uint32_t* palette, double scale, const DString& description, bool& flag,
                             int& a, int& b, int& c, DString& error, TMonitorProc* monitor,
                             const TCopyrightData* copyright, int copyright_count) {
    // Kept because CloseSaving writes pictures held in memory under this name.
    nom_fitx = name;
    if (EsDinamico()) {
        error = "Error, bitmap should be void!";
        return false;
    }
    if (name.es_extension("ecw") || name.es_extension("jp2")) return false;
    // Without its hook an rmap name falls through to the plug-in test, and ends as an unknown
    // extension if that declines.
    if (name.es_extension("rmap") && DrawingHooks.NewRmapReader) {
        SetReader(DrawingHooks.NewRmapReader());
    } else if (DrawingHooks.EsFicheroRaster && DrawingHooks.EsFicheroRaster(name, true) &&
               DrawingHooks.NewPlugInReader) {
        SetReader(DrawingHooks.NewPlugInReader());
    } else if (name.es_extension("jpg") || name.es_extension("png") || name.es_extension("bmp")) {
        // These formats are collected in memory: SaveNextLines copies the pixels and CloseSaving
        // writes the file.
        flag = false;
        b = c = -1;
        TDibIG::Deletea();
        return Crea(width, height, bits, count, palette);
    } else {
        error = "Unknown extension";
        return false;
    }
    if ((copyright || copyright_count) && !largeImage->SetCopyright(copyright, copyright_count)) {
        error = "Map format does not accept copyright.";
        return false;
    }
    return largeImage->CreateBig(name, width, height, bits, count, palette, scale, description, flag, a, b, c,
                                 error, monitor);
}

bool TDibIGformat::SaveNextLines(TDibIG& stripe, DString& error, TMonitorProc* monitor) {
    if (EsDinamico()) return largeImage->SaveNextLines(stripe, error, monitor);
    // With no reader, one stripe has to bring the whole picture: width, height with its sign, and
    // byte count must match. The conversion works on the stripe itself, so the caller's bitmap may
    // change.
    stripe.ConvertDIB_Bits(Bits_Per_Pixel());
    if (!GetBits() || !stripe.GetBits() || stripe.Width() != Width() || stripe.Height() != Height() ||
        stripe.BitsSize() != BitsSize()) {
        error = "Error in stripe size";
        return false;
    }
    std::copy_n(stripe.GetBits(), BitsSize(), GetBits());
    return true;
}

bool TDibIGformat::CloseNextScale(bool cancel, DString& error, TMonitorProc* monitor) {
    return EsDinamico() && largeImage->CloseNextScale(cancel, error, monitor);
}

bool TDibIGformat::CloseSaving(bool cancel, DString& error, TMonitorProc* monitor) {
    if (EsDinamico()) {
        bool saved = largeImage->CloseSaving(cancel, error, monitor);
        TakeReader();
        return saved;
    }
    if (cancel) {
        error = "STOP";
        return false;
    }
    // A copy of the name is handed over, so a change to nom_fitx during the call can't alter the
    // argument.
    return Guarda(TStringNomFitx(nom_fitx), error, monitor);
}

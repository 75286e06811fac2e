#pragma once
#include <filesystem>

#include "charts/photos/TJpegExif.h"
#include "charts/photos/Thumbnail.h"
#include "elements/TElementoGPS.h"
#include "geo/positions/TPuntoCoord.h"

// A photo: a JPEG file with its tags, its thumbnail and its place. Saving writes the place into the tags.
//
// A copy has only the name and the place. Who changes `position` calls TeModifique.
class TFoto : public TElementoGPS {
public:
    explicit TFoto(TElementoGPS* parent = nullptr);

    TPuntoCoord position;  // empty until it is known
    TJpegExif exif;
    Thumbnail thumbnail;
    std::filesystem::file_time_type written;  // its file, as it is known here

    bool Tiene_Coordenadas() const { return position.Rellenado(); }
    static TEnumCampo GetCampoDeExifTag(const TTifTag& tag);  // registers it
    // What the user has changed of its comment and its place, in a small file without a picture.
    bool WriteChanges(const TStringNomFitx& file, DString& error) const;
    bool TakeChanges(const TStringNomFitx& file, DString& error);

    // ---- On the map (PhotoPainting.cpp)
    TSizeIG SizeOnMap(float screenScale = 1) const;  // as the settings say; 0: nothing is painted
    void PaintAt(IDCcoord& dc, const TPointIG& centre, unsigned selection);
    void Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* sels) override;
    void Pinta_Drag(IDCcoord& dc, const TPointIG& mouse, int, int) override;

    // ---- As an element
    bool Lee(const TStringNomFitx& file, DString& error, TMonitorProc* = nullptr) override;
    bool GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc* = nullptr,
                     const char* = nullptr) override;
    bool ReplacesOthersWork() const override;
    bool Clonate(TParamsClonate& p) const override;
    bool IsFile() const override { return true; }
    bool CanShowCloseX() const override { return padre && padre->Tipo() == OBJ_PhotoSet; }
    TDibIG* GetIcon(int& index, TStringNomFitx&) override;
    double GetHeightOnTreeView() override;
    size_t MemoriaUsada() override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;

    bool GetElemTime(TTempsUTC& t) override;
    TPuntoCoord* CoordPtr(int) override { return &position; }
    bool Incre_Extremos(TRectCoord& area) override;
    void Cambia_Datums_Todo(int from, int to) override;
    int Dragable(int, int) override;
    bool Desplaza_a(TPuntoCoord& place, int, EMoveFlags flags) override;
    bool Aceptas_Drag(TElementoGPS& e, bool drop) override;
    // Takes the place of a waypoint, and deletes it.
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;

    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    TElementoGPS* Retorna_Val_Campo_Elemento(TEnumCampo field) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Campo_Global_Visible(TEnumCampo field) const override;  // not so what only describes the file
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;

private:
    bool PutPlaceInto(TJpegExif& tags) const;      // false: they tell it already
    const TTifTag* TagOf(TEnumCampo field) const;  // null: it has none

    DString writtenComment_;  // in its file, as it is known here
};

inline constexpr unsigned kMenuWithoutFileCommands = 0x40;  // of EFlagsContextMenuElemGPS

#pragma once
#include "base/TStringNomFitx.h"
#include "geo/datums/TDatum.h"

#include <array>
#include <atomic>
#include <vector>

class TComboBox;
class TFicheroZKV;
struct TPuntoGrados;
class TValCampo;

// The datums of the program, by number. 0 is WGS 84; -1 means the internal datum, the
// one in which stored points are held (GeoHooks.Datum).
//
// Numbers stand in settings and files: the shipped datums never change their order, the
// user's follow them. Until Lee() only WGS 84 is there. One thread changes the list; all
// others read it without a lock, and a TDatum* stays valid as long as the list lives.
class TListaDatums {
public:
    static constexpr const char* kByRegion = " (by region)";  // ends the names of those: see ByRegion()

    TListaDatums();
    ~TListaDatums();
    TListaDatums(const TListaDatums&) = delete;
    TListaDatums& operator=(const TListaDatums&) = delete;

    // "datumsb.dat", the user's "datumsbp.dat" and the grids in datumgrids/*.gsb. Settings that name no
    // datum of these become WGS 84.
    bool Lee(DString& error);
    // Appends the records of one file. A record that makes no sense is noted in the error text
    // and keeps its place; see TDatum::Valido.
    bool LeeBin(const TStringNomFitx& file, DString& error);
    bool Guarda();  // the user's datums; false: not written, all stay as they are
    bool GuardaBin(const TStringNomFitx& file, int first, int last) const;

    int Numero() const { return static_cast<int>(Lista().size()); }
    int FirstUser() const { return firstUser_; }
    bool Existe(int i) const;
    // A number that names no datum throws TXErrorVectoresDG.
    const TDatum* operator[](int i) const;
    TDatum* operator[](int i);
    const TDatum& See(int i) const { return *(*this)[i]; }
    const TDatum* Actual() const { return (*this)[-1]; }

    void Obten_Str(DString& text, int i) const;  // its name
    DString Indica_Datum_Usado_Internal() const;
    DString Indica_Datum_Usado_Display() const;
    void Indica_Datum_Usado_Internal(TFicheroZKV& file) const;  // the line "G  NAME"

    // -1 when there is none
    int Obten_Datum_Str(const char* name) const;      // name, other name or ECW name, in any case
    int Obten_Datum_Geotiff(const char* name) const;  // "GCS_...", "D_..."
    int Datum_Top_a_ZKV(int code) const;              // by device number
    // That of an ellipsoid (semi-major axis, inverse flattening) and its shift to WGS 84, for files that give
    // no name. As a name they are five numbers: "6378388 297 -87 -98 -121".
    int OfFigures(const std::array<double, 5>& figures) const;

    // Receivers and nautical programs shift a datum everywhere alike; geographic information systems take
    // what is published for the place, which may lie 100 m off. This is the same datum as they have it:
    // itself where that is no other, or where the user has installed its official grid.
    int ByRegion(int datum) const;
    int EverywhereAlike(int datum) const;  // and back

    int Crea_Nuevo(const char* name);  // a copy of datum 0, to be edited
    // Later datums move down. Refuses datum 0 and the internal one.
    bool Elimina(int i);
    // The same while others hold numbers: its place stays, vacant, also in the user's file.
    bool Vacate(int i);
    bool IsVacant(int i) const { return !See(i).Valido() && !See(i).nombre.strlen(); }

    // What a choice of datums offers: the recent ones, a line (-1), all by name.
    struct Opcion {
        int datum;
        DString texto;
    };
    void Opciones(std::vector<Opcion>& options) const;
    void Get_Lista(VectorP<TValCampo>& list) const;          // [elements]
    void Rellena_Combo(TComboBox* combo, int chosen) const;  // [vcl]
    // [vcl] -1: none. `keep`: the user has made up his mind, so it is the first of the recent ones.
    int Lee_Combo(TComboBox* combo, bool keep = true) const;

private:
    using Pointers = std::vector<TDatum*>;
    const Pointers& Lista() const { return *list_.load(std::memory_order_acquire); }
    void Publish(Pointers fresh);
    TDatum* Nuevo();
    bool ReadRecords(const TStringNomFitx& file, Pointers& list, DString& error);
    void ReadGrids(const Pointers& list);
    void ReadRegions(const Pointers& list);
    TDatum* At(int i, int errorCode) const;
    static int Busca(const Pointers& list, const char* name);

    TStringNomFitx file_, userFile_;
    std::atomic<const Pointers*> list_{nullptr};
    int firstUser_ = 0;
    std::vector<std::unique_ptr<const Pointers>> lists_;  // all that were ever published
    std::vector<std::unique_ptr<TDatum>> datums_;
};

extern TListaDatums* Datums;

// Shifts a point between two datums; the altitude stays. Equal datums and points
// within 0.0001 degrees of a pole change nothing.
bool Transforma_Grados_Datum(TPuntoGrados& point, int from, int to, DString& error);

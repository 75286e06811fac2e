#pragma once
#include <climits>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "files/TFicheroZKV.h"

class TDibIG;
class TElementoGPS;

// A web page with one table, as lists and properties are exported. Texts are plain: it escapes them.
//
// It is written row by row beside its file, which it replaces at Guarda; without that the old file stays.
// Each picture is written once, into the folder "images" beside the page. Main thread only.
class TPaginaWEBTabla {
public:
    // `temporary`: its pictures are temporary files, as the page is.
    TPaginaWEBTabla(const char* title, const TStringNomFitx& file, bool temporary = false);
    ~TPaginaWEBTabla();

    void Anyade_Header(const char* name, int weight);  // a column, before the first row
    void Anyade_Linea_Tabla(const DString& line);      // a whole row; tabs separate its cells

    // One cell for each column, and then the row's end.
    void Anyade_Item_Tabla(const DString& text);
    void AddColour(uint32_t colour);  // red in the lowest byte: a sample, and its number as pages write it
    // It has to outlive the page, and is shown smaller if it is higher than `highest`.
    bool Anyade_Imagen_Tabla(const TDibIG& picture, DString& error, int highest = INT_MAX);
    void Anyade_Imagen_Tabla(const TStringNomFitx& picture, int height, int width);
    void Fin_Linea();

    void Termina_Fichero();
    bool Failed() const { return failed_; }  // Guarda will tell why
    bool Guarda(DString& error);

private:
    struct THeaderTabla {
        DString name;
        int weight;
        int percent = 0;
    };
    void Line(const DString& markup);
    void BeginTable();
    void WriteCell(size_t column, const DString& markup);
    void AddCell(const DString& markup);
    void AddImage(const DString& source, int height, int width);
    TStringNomFitx NewPicture(const DString& name, DString& source);
    DString SourceOf(const TStringNomFitx& picture);

    const TStringNomFitx name_;
    const bool temporary_;
    TFicheroZKV file_;
    DString error_;
    bool failed_ = false, tableBegun_ = false;
    std::vector<THeaderTabla> columns_;
    size_t items_ = 0;  // of the row that is being written
    std::map<const TDibIG*, DString> pictureSources_;
    std::map<std::string, DString> fileSources_;
    std::set<std::string> pictureNames_;
    static inline int autonum_bmp = 1;  // names the pictures that have no name
};

// Asks for the file of a page about that element, and proposes its name. False: cancelled.
bool AskForWebPage(TElementoGPS& element, TStringNomFitx& file);

#pragma once
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

// A web page with one table, as lists and properties are exported. Texts are taken as markup: use Escapa for
// those that are not.
class TPaginaWEBTabla {
public:
    explicit TPaginaWEBTabla(const char* titulo);
    void Anyade_Header(const char* nombre, int peso);  // a column, before the first row; `peso`: how wide
    void Anyade_Linea_Tabla(const DString& linea);     // its cells are separated by tabs
    void Termina_Fichero();
    bool Guarda(const TStringNomFitx& nombre, DString& error) const;

    static DString Escapa(const DString& texto);
    const DString& Texto() const { return texto_; }

private:
    struct THeaderTabla {
        DString nombre;
        int peso;
    };
    void Linea(const char* t) { texto_ << t << "\r\n"; }
    void Celda(int columna, const DString& contenido);
    void Empieza_Tabla();

    DString texto_;
    VectorS<THeaderTabla> columnas_{20, 20};
    bool empezada_ = false;
};

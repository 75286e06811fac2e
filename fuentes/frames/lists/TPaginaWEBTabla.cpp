#include "frames/lists/TPaginaWEBTabla.h"

#include "files/TFicheroZKV.h"

TPaginaWEBTabla::TPaginaWEBTabla(const char* titulo) {
    Linea("<!DOCTYPE html PUBLIC \"http://www.w3.org/TR/xhtml1/DTD/xhtml1-transitional.dtd\">");
    Linea("<html>");
    Linea("<head>");
    Linea("<meta name=\"GENERATOR\" content=\"VarnoGPS\">");
    Linea(DString("<title>") << Escapa(titulo) << "</title>");
    Linea("</head>");
    Linea("<body>");
}

DString TPaginaWEBTabla::Escapa(const DString& texto) {
    DString t = texto;
    for (const auto& [signo, codigo] : {std::pair("&", "&amp;"), {"<", "&lt;"}, {">", "&gt;"}})
        t.Sustituye(signo, codigo);
    t.Sustituye('\t', ' ');
    return t;
}

void TPaginaWEBTabla::Anyade_Header(const char* nombre, int peso) { columnas_.Anyade({nombre, peso}); }

void TPaginaWEBTabla::Celda(int columna, const DString& contenido) {
    int suma = 0;
    for (const THeaderTabla& c : columnas_) suma += c.peso;
    const int tanto = columnas_[columna].peso * 100 / std::max(suma, 1);
    Linea(DString("   <td width=\"") << tanto << "%\">&nbsp;" << contenido << "</td>");
}

void TPaginaWEBTabla::Empieza_Tabla() {
    if (std::exchange(empezada_, true)) return;
    Linea("<table border=\"1\" cellspacing=\"1\" width=\"100%\" id=\"AutoNumber1\">");
    Linea("<tr>");
    for (int i = 0; i < columnas_.Numero(); i++) Celda(i, columnas_[i].nombre);
    Linea("</tr>");
}

void TPaginaWEBTabla::Anyade_Linea_Tabla(const DString& linea) {
    Empieza_Tabla();
    VectorS<DString> celdas;
    linea.Separa_En_Palabras("\t", celdas, -1, true);
    Linea("<tr>");
    for (int i = 0; i < columnas_.Numero(); i++) Celda(i, celdas.Existe(i) ? celdas[i] : DString());
    Linea("</tr>");
}

void TPaginaWEBTabla::Termina_Fichero() {
    if (empezada_) Linea("</table>");
    Linea("</body>");
    Linea("</html>");
}

bool TPaginaWEBTabla::Guarda(const TStringNomFitx& nombre, DString& error) const {
    TFicheroZKV f;
    if (!f.Abre(nombre, TFicheroZKV::MF_Escribe | TFicheroZKV::MF_Binario, &error)) return false;
    return f.PonTokenBin(texto_.c_str(), texto_.strlen()) & f.CierraEx(true, &error);
}

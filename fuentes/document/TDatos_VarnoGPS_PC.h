#pragma once
#include "document/TDatos_VarnoGPS.h"

// What the document asks of the main window.
class TVentanaDatos {
public:
    virtual ~TVentanaDatos() = default;
    virtual void Modificado_Objetos(bool encaja, TElementoGPS* e) = 0;
    virtual void InvalidateAll(const TTipoInvalidate* tipo) = 0;
    virtual void Invalidate(const TTipoInvalidate* tipo) = 0;
    virtual int MessageBoxGPS(const char* texto, const char* titulo, int flags) = 0;
    virtual int AlertPopup(const char* campo, const char* valor, const char* unidad, int encima) = 0;
    virtual double GetEscalaPorcent() = 0;
    virtual double GetEscalaMPix() = 0;
};

// The document of the main window, which owns it. All message boxes about elements go to that window; it must
// live as long as the document or take itself away with Set_Ventana(nullptr).
class TDatos_VarnoGPS_PC : public TDatos_VarnoGPS {
public:
    using TDatos_VarnoGPS::TDatos_VarnoGPS;
    ~TDatos_VarnoGPS_PC() override { Set_Ventana(nullptr); }

    void Set_Ventana(TVentanaDatos* ventana);

    int AlertPopup(const char* campo, const char* valor, const char* unidad, int encima) override;
    void Modificado_Objetos(bool encaja, TElementoGPS* e) override;
    void InvalidateAll(const TTipoInvalidate* tipo) override;
    void Invalidate(const TTipoInvalidate* tipo) override;
    double GetEscalaPorcent() override;
    double GetEscalaMPix() override;

private:
    TVentanaDatos* ventana_ = nullptr;
};

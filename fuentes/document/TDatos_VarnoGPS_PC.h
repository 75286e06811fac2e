#pragma once
#include "document/TDatos_VarnoGPS.h"

// What the document asks of the main window.
class DataWindow {
public:
    virtual ~DataWindow() = default;
    virtual void Modificado_Objetos(bool fit, TElementoGPS* e) = 0;
    virtual void InvalidateAll(const TTipoInvalidate* type) = 0;
    virtual void Invalidate(const TTipoInvalidate* type) = 0;
    virtual int MessageBoxGPS(const char* text, const char* title, int flags) = 0;
    virtual int AlertPopup(const char* field, const char* value, const char* unit, int above) = 0;
    virtual void FollowAlert(const char* field, const char* value, const char* unit) = 0;
    virtual double GetEscalaPorcent() = 0;
    virtual double GetEscalaMPix() = 0;
};

// The document of the main window, which owns it. All message boxes about elements go to that window; it must
// live as long as the document or take itself away with SetWindow(nullptr).
class TDatos_VarnoGPS_PC : public TDatos_VarnoGPS {
public:
    using TDatos_VarnoGPS::TDatos_VarnoGPS;
    ~TDatos_VarnoGPS_PC() override { SetWindow(nullptr); }

    void SetWindow(DataWindow* window);

    int AlertPopup(const char* field, const char* value, const char* unit, int above) override;
    void FollowAlert(const char* field, const char* value, const char* unit) override;
    void Modificado_Objetos(bool fit, TElementoGPS* e) override;
    void InvalidateAll(const TTipoInvalidate* type) override;
    void Invalidate(const TTipoInvalidate* type) override;
    double GetEscalaPorcent() override;
    double GetEscalaMPix() override;

private:
    DataWindow* window_ = nullptr;
};

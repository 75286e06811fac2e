#pragma once
#include <unordered_map>

#include "base/TMonitorProc.h"
#include "script/TTokenCS.h"

// Runs scripts (docs/scripting.md). Of the program it knows only the virtual operations.
//
// An expression is a list of tokens that is rewritten, one operator after the other, until its value is left.
// A script runs on the calling thread; another may run on the same object only while it waits in a built-in.
class TVarnoScriptBase {
public:
    static constexpr int kDeepestCall = 200;

    virtual ~TVarnoScriptBase() = default;

    TMonitorProc* monitor = &ownMonitor_;  // a cancel is seen at every statement
    ScriptText output;                     // what scripts have written; its owner clears it

    // False with an empty error: it was cancelled. What the script has done until then stays.
    bool Ejecuta(const DString& text, DString& error);
    int FailedLine() const { return failedLine_; }  // of the last text that failed; 0: unknown

protected:
    // Replaces a word, or a dotted one, by its value; without `values`, always by its object.
    virtual void Interpreta_Word_Var(TTokenCS& token, bool values) = 0;
    virtual void Ejecuta_Asignacion3(const TTokenCS& target, const TTokenCS& value, TTokenCS& result) = 0;
    // The call's children are the arguments, words not yet resolved.
    virtual void Ejecuta_Funcion3(const TTokenCS& name, TTokenCS& call, TTokenCS& result) = 0;
    virtual void BetweenStatements() {}

private:
    using Tokens = std::vector<TTokenCS>;
    class Nesting;

    // ---- Statements (TVarnoScriptBase.cpp). True: a return statement has set returned_. ----
    void Crea_Indice_Funciones(const TTokenCS& root);
    bool Ejecuta3(const TTokenCS& node);
    bool Ejecuta3_Bloque(const TTokenCS& block);
    bool Ejecuta3_Linea(const TTokenCS& statement);
    bool Ejecuta3_Bloque_for(const TTokenCS& node);
    bool Ejecuta3_Bloque_while(const TTokenCS& node);
    bool Ejecuta3_Bloque_if(const TTokenCS& node);
    bool Ejecuta3_Bloque_do(const TTokenCS& node);
    bool Evalua_Condicion3(const TTokenCS& condition);
    void CheckCancel();
    const TTokenCS* Busca_Funcion(const TTokenCS& name) const;
    TTokenCS Ejecuta_Funcion_Propia(const TTokenCS& declaration, const TTokenCS& call);

    // ---- Expressions (Expressions.cpp) ----
    TTokenCS Ejecuta3_Linea_SimpleM(const TTokenCS& node);  // the value of its children; without any, itself
    void JoinDotsAndCall(const TTokenCS& node, Tokens& list);
    TTokenCS Evalua_Funcion(const TTokenCS& name, const TTokenCS& arguments);
    void ApplyPostfix(Tokens& list, ETokenCS op);
    void ApplyPrefixes(Tokens& list);
    void ApplyBinary(Tokens& list, ETokenCS op);
    TTokenCS Operate(ETokenCS op, TTokenCS& left, TTokenCS& right);
    double NumberOf(TTokenCS token);

    TMonitorProc ownMonitor_;
    std::unordered_map<std::string_view, const TTokenCS*> functions_;  // of the running script
    TTokenCS returned_;
    int calls_ = 0, nesting_ = 0;
    int line_ = 0;  // of the running statement
    int failedLine_ = 0;
};

// Counts how deep something lies within itself, so that the stack holds.
class TVarnoScriptBase::Nesting {
public:
    static constexpr int kDeepest = 2500;
    explicit Nesting(int& depth, int deepest = kDeepest) : depth_(depth) {
        Verifica(depth < deepest, "Too many nested calls");
        depth++;
    }
    ~Nesting() { depth_--; }

private:
    int& depth_;
};

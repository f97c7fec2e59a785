#pragma once

#include <QString>
#include <QStringList>

class QWidget;

// Language, and the way out: everything on the GUI thread.

struct IProductLangItem {
  virtual void ReTranslate() = 0;  // after the new language is in place

 protected:
  ~IProductLangItem() = default;
};

struct IProductLangMgr {
  virtual void RegisterLangItem(IProductLangItem* item) = 0;
  virtual void LoadLanguages(QString folder) = 0;  // its <code>.qm files
  virtual void SelectLanguage(QString code) = 0;
  virtual void Reserved1() = 0;
  virtual QStringList GetLanguages() = 0;
  virtual void Reserved2() = 0;
  virtual QString GetProposedLanguage() = 0;  // the system's

 protected:
  ~IProductLangMgr() = default;
};

struct IProductConfig {
  enum ProductQuitReason { QuitRequested };
  struct IConfigCallBack {
    virtual void QuitApp(ProductQuitReason reason) = 0;  // also on SIGTERM, SIGINT and the session's end
    virtual QWidget* MainWidget() = 0;

   protected:
    ~IConfigCallBack() = default;
  };
  virtual void RegisterCallBack(IConfigCallBack* callback) = 0;

 protected:
  ~IProductConfig() = default;
};

struct IProductUpdater {
  virtual void StartCheck(int, int) = 0;

 protected:
  ~IProductUpdater() = default;
};

struct IProductUI {
  virtual void Refresh() = 0;

 protected:
  ~IProductUI() = default;
};

struct IProductPlatform {
  virtual IProductConfig* GetConfig() = 0;
  virtual IProductLangMgr* GetLangMgr() = 0;
  virtual IProductUpdater* GetUpdater() = 0;  // null: nothing is looked up or downloaded
  virtual IProductUI* GetUI() = 0;            // null
  virtual void Release() = 0;

 protected:
  ~IProductPlatform() = default;
};

IProductPlatform* CreateProductPlatform();  // never null

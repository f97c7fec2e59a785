/*
 * Keeps the language codes, the installed translator and the items to retranslate. The items are
 * not owned and can't be taken out, so they must outlive the last SelectLanguage.
 */
#pragma once

#include <memory>
#include <vector>

#include "platform/IProductPlatform.h"

class QTranslator;

class CLangMgr final : public IProductLangMgr {
 public:
  CLangMgr();
  /* Defined where QTranslator is complete, as deleting it requires. */
  ~CLangMgr();

  void RegisterLangItem(IProductLangItem* item) override;
  void LoadLanguages(QString folder) override;
  void SelectLanguage(QString code) override;
  void Reserved1() override {}
  QStringList GetLanguages() override { return codes_; }
  void Reserved2() override {}
  QString GetProposedLanguage() override;

 private:
  QString folder_;
  QStringList codes_;
  std::unique_ptr<QTranslator> translator_;
  std::vector<IProductLangItem*> items_;
};

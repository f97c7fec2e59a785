/*
 * Gets the platform's parts, from the media manager through the disc creator to converter and
 * profiles. Each passes through one check, which throws a text with the part's name and the
 * platform's reason, if there is one.
 */
#include "main/CServices.h"

#include "Components/StoredChoices.h"
#include "KavroBased/service/Exception.h"

CServices::CServices(const QString& appFolder) {
  const auto need = [](auto* service, const QString& name) {
    if (service) return service;
    const QString reason = QString::fromUtf8(GetKavroException()->GetExceptionMsg());
    Throw(e_General, (tr("A part of the program is missing: %1.", "程序缺少一个组件：%1。").arg(name) +
                      (reason.isEmpty() ? "" : "\n" + reason))
                         .toStdString());
  };
  // An older message would otherwise be given as the reason for a failure here.
  GetKavroException()->Clear();

  media.reset(need(CreateAVManager(appFolder.toUtf8(), nullptr), tr("the media library", "媒体库")));
  media->SetProperty(AVBased::optFFmpegVersion, "1");
  // Without it no title can be made, which the user had better hear before bringing in any film.
  need(Owned<AVBased::IAVImporter>(media->CreateImporterByName("Tesselin")).get(),
       tr("the timeline plug-in", "时间线插件"));

  const QString discName = tr("the disc creator", "光盘制作组件");
  disc.reset(need(static_cast<AVBased::IDVDCreator*>(media->CreateComponent("IDVDCreator")), discName));
  // The member's type decides the cast, which checks nothing at run time: the name must be that of
  // the same interface.
  const auto part = [&]<class T>(T*& target, const char* name) {
    target = need(static_cast<T*>(disc->GetInterface(name)), discName);
  };
  part(templates, "DiscPatternTemplate");
  part(discProject, "DiscCreatorProject");
  part(burners, "DiscBurn");

  // It is built on the media manager and so must end before it, which its place as the last member
  // sees to.
  converter.reset(need(CreateAVConverter(media.get()), tr("the converter", "转换组件")));
  Apply(ReadConvertChoice(), *converter);

  const auto load = [&](Owned<IProfile>& target, const char* name) {
    target.reset(need(CreateProfile(), tr("the output profiles", "输出配置")));
    target->Load((appFolder + "/Profile/" + name).toUtf8());  // a missing one is only missed at the output
  };
  load(profile, "Profile.xml");
  load(ntsc, "NTSC.xml");
  load(pal, "PAL.xml");
}
